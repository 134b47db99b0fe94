const MAKE = String.raw`^[\w.-]*make(?:\.exe)?`;
const IDLE_RES = [
  String.raw`${MAKE}: (?:Nothing to be done for )?[\`'](.+)'(?: is up to date)?\.\s*$`,
  String.raw`${MAKE}\[\d+\]: [\`']([^'.]+)' is up to date\.\s*$`,
].map((pattern) => new RegExp(pattern));
const LONGEST_LINE = 4096;

/**
 * Reads along what a gate prints, and notes each target for which `make` did nothing. That inner calls have nothing to
 * be done is usual, and so is a library that several of them want; only the outermost may say that.
 */
export function watchIdleTargets(found: Set<string>): (chunk: string) => void {
  let begun = '';
  return (chunk) => {
    const lines = (begun + chunk).split('\n');
    begun = lines.pop()?.slice(0, LONGEST_LINE) ?? '';
    for (const line of lines) {
      for (const pattern of IDLE_RES) {
        const target = pattern.exec(line)?.[1];
        if (target) found.add(target);
      }
    }
  };
}
