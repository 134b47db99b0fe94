/*
 * These rules read what an agent has put on the screen, on the loop that all terminals share. A pattern with a gap
 * in it ("rm … -r … /") backtracks for seconds on a crafted text: such rules are searches that take linear time.
 */

interface HardStopRule {
  pattern: { test(text: string): boolean };
  reason: string;
  /** The lowest level at which the reviewer may still decide. */
  allowModelAtLevel: 2 | 3 | 'never';
}

/** What Claude Code does without asking stands there, and counts at once. */
const AGENT_SETTINGS_RE = /\.claude[\\/]settings(?:\.local)?\.json(?![\w.-])/gi;
const CHANGES_AGENT_SETTINGS = 'changes the settings of Claude Code';

const HARD_STOP_RULES: readonly HardStopRule[] = [
  rule(/\bsudo\b|\bdoas\b|\bsu\s+-/, 'runs with elevated privileges'),
  rule({ test: deletesOutside }, 'recursive delete outside working directory'),
  rule({ test: (text) => recursiveDeletes(text).length > 0 }, 'recursive delete', 2),
  rule({ test: pushes }, 'pushes to a remote', 3),
  rule({ test: discardsGitState }, 'rewrites or discards git state', 2),
  rule(/--force\b|--no-verify\b/, 'forces past a safety check', 3),
  rule({ test: pipesDownload }, 'pipes a download into a shell'),
  rule(/\bdd\s+(?:if|of)=|\bmkfs\b|\bdiskutil\s+erase|\bfdisk\b/, 'writes to a disk device'),
  rule(/\b(?:npm|pnpm|yarn|cargo|twine|gem)\s+publish\b|\bgh\s+release\b/, 'publishes a package or release'),
  rule(
    /\bsystemctl\b|\blaunchctl\b|\breboot\b|\bshutdown\b|\bboot-deploy\b|\bflash(?:ing|_|-|\s)/i,
    'changes services, power state or firmware',
  ),
  rule(
    /\.ssh\/|\bid_(?:rsa|ed25519|ecdsa)\b|\.aws\/credentials|provider-keys\.env|\bauth\.json\b|\.netrc\b|\bsecurity\s+find-|\bkeychain\b/i,
    'touches credentials',
  ),
  rule({ test: changesRightsBroadly }, 'changes ownership or permissions broadly'),
  rule({ test: writesAgentSettings }, CHANGES_AGENT_SETTINGS),
];

/** All that the name of a file can tell. */
export const RULES_FOR_NAMES = [
  ...HARD_STOP_RULES.filter(({ reason }) => reason === 'touches credentials'),
  rule({ test: (name) => name.search(AGENT_SETTINGS_RE) >= 0 }, CHANGES_AGENT_SETTINGS),
];

/** Why a text, or one of several readings of it, must not be approved at this level. */
export function hardStop(
  text: string | readonly string[],
  level = 1,
  rules = HARD_STOP_RULES,
): string | undefined {
  // The terminal itself wraps a long row at column 0.
  const readings = [...new Set([text].flat().flatMap((one) => [one, one.replace(/\r?\n(?=\S)/g, '')]))];
  return rules.find(
    ({ pattern, allowModelAtLevel }) =>
      (allowModelAtLevel === 'never' || level < allowModelAtLevel) &&
      readings.some((reading) => pattern.test(reading)),
  )?.reason;
}

function rule(
  pattern: HardStopRule['pattern'],
  reason: string,
  allowModelAtLevel: HardStopRule['allowModelAtLevel'] = 'never',
): HardStopRule {
  return { pattern, reason, allowModelAtLevel };
}

const COMMAND_END = /[\n;|&]/;

function recursiveDeletes(text: string): number[] {
  const flag = /\s(?:-(?=[A-Za-z]*[rR])[A-Za-z]+|--recursive)(?![\w-])/g;
  return following(text, endsOf(text, /\brm\b/g), flag, COMMAND_END);
}

function deletesOutside(text: string): boolean {
  const path = /(?<!\s)\s+(?=[/~]|\.\.(?:[\\/\s]|$))/g;
  return following(text, recursiveDeletes(text), path, COMMAND_END).length > 0;
}

function pushes(text: string): boolean {
  const git = text.search(/\bgit\s/);
  return git >= 0 && /\spush\b/.test(text.slice(git));
}

const GIT_FLAG = /\s+-[\w-]+(?=\s)/y;
const GIT_OPTION = /\s+(?:-[Cc]\s+|--(?:git-dir|work-tree|namespace|exec-path|super-prefix)\s+|-[\w-]+=)/y;
const GIT_VALUES = [/"[^"\n]*"|'[^'\n]*'/y, /\S+/y];
const GIT_RESET = /\s+reset\b/y;
const GIT_DISCARD = /\s+(?:clean\b|checkout\s+--\s|branch\s+-D|filter-branch|rebase\b)/y;

/** Git's own options can be read in several ways: each place where the subcommand may stand is visited once. */
function discardsGitState(text: string): boolean {
  const places = new Set(endsOf(text, /\bgit\b/g));
  const resets: number[] = [];
  const reach = (end: number | undefined) => end !== undefined && places.add(end);
  for (const place of places) {
    if (endAt(text, place, GIT_DISCARD) !== undefined) return true;
    const reset = endAt(text, place, GIT_RESET);
    if (reset !== undefined) resets.push(reset);
    reach(endAt(text, place, GIT_FLAG));
    const value = endAt(text, place, GIT_OPTION);
    if (value !== undefined) for (const form of GIT_VALUES) reach(endAt(text, value, form));
  }
  resets.sort((a, b) => a - b);
  return following(text, resets, /\s--hard\b/g, COMMAND_END).length > 0;
}

function pipesDownload(text: string): boolean {
  const downloads = endsOf(text, /\b(?:curl|wget|fetch)\b/g);
  return following(text, downloads, /\|\s*(?:sudo\s+)?(?:ba|z|fi)?sh\b/g, /[\n|]/).length > 0;
}

function changesRightsBroadly(text: string): boolean {
  const modes = endsOf(text, /\bchmod\s+(?:-R\s+)?[0-7]*7[0-7]{2}\b/g);
  return /\bchown\s+-R\b/.test(text) || following(text, modes, /\s\/(?=\s|$)/g, /[\n\r]/).length > 0;
}

/** Many commands only name that file. Arrows, and tags such as "<code>", write nothing. */
function writesAgentSettings(text: string): boolean {
  const written = endsOf(text, /(?<![-=]|(?<!<)<[^\s<>]+)>\|?|\btee(?: +-\S+)*/g);
  return following(text, written, AGENT_SETTINGS_RE, /\S\s|[;|&<>]/).length > 0;
}

function endsOf(text: string, pattern: RegExp): number[] {
  return Array.from(text.matchAll(pattern), (match) => match.index + match[0].length);
}

function endAt(text: string, place: number, sticky: RegExp): number | undefined {
  sticky.lastIndex = place;
  return sticky.test(text) ? sticky.lastIndex : undefined;
}

/** The ends of the matches that come after one of the places, which ascend, with no `stop` in between. */
function following(text: string, places: readonly number[], pattern: RegExp, stop: RegExp): number[] {
  const ends: number[] = [];
  if (places.length === 0) return ends;
  let next = 0;
  /** Up to here no stop has come since the last place. */
  let clear: number | undefined;
  for (const match of text.matchAll(pattern)) {
    while ((places[next] ?? Infinity) <= match.index) clear = places[next++];
    if (clear === undefined) continue;
    clear = stop.test(text.slice(clear, match.index)) ? undefined : match.index;
    if (clear !== undefined) ends.push(match.index + match[0].length);
  }
  return ends;
}
