/** By these names the programs of one computer reach each other. */
export const LOOPBACK_HOST_NAMES = ['127.0.0.1', 'localhost', '[::1]'];

export function isLoopbackHostName(name: string): boolean {
  return LOOPBACK_HOST_NAMES.includes(name.toLowerCase());
}
