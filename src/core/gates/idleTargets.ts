const IDLE_RE =
  /^[\w.-]*make(?:\.exe)?(?:(?:\[\d+\])?: [`'](.+)' is up to date|: Nothing to be done for [`'](.+)')\.\s*$/;
const LONGEST_LINE = 4096;

/**
 * Reads along what a gate prints, and notes each target for which `make` did nothing. That inner calls have nothing to
 * be done is usual; only the outermost may say it.
 */
export function watchIdleTargets(found: Set<string>): (chunk: string) => void {
  let begun = '';
  return (chunk) => {
    const lines = (begun + chunk).split('\n');
    begun = lines.pop()?.slice(0, LONGEST_LINE) ?? '';
    for (const line of lines) {
      const [, upToDate, target = upToDate] = IDLE_RE.exec(line) ?? [];
      if (target) found.add(target);
    }
  };
}
