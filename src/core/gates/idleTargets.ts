const MAKE = String.raw`^[\w.-]*make(?:\.exe)?`;
const IDLE_RES = [
  String.raw`${MAKE}: (?:Nothing to be done for )?[\`'](.+)'(?: is up to date)?\.$`,
  String.raw`${MAKE}\[\d+\]: [\`']([^'.]+)' is up to date\.$`,
].map((pattern) => new RegExp(pattern));

/**
 * The target for which `make` did nothing, as a line of its output says. That inner calls have nothing to be done is
 * usual, and so is a library that several of them want; only the outermost may say that.
 */
export function idleTargetIn(line: string): string | undefined {
  return IDLE_RES.map((pattern) => pattern.exec(line)?.[1]).find(Boolean);
}
