/** How Zig names the board's system: with a C library of its own in each program, or with the board's. */
export function zigTarget(abi: string): { target: string; staticFlag: string } {
  return abi === 'gnu.2.30'
    ? { target: 'aarch64-linux-gnu.2.30', staticFlag: '' }
    : { target: 'aarch64-linux-musl', staticFlag: ' -static' };
}
