/**
 * Turns command line arguments into one options record. Two tables map the spellings to members,
 * and the parser starts from defaults and overwrites them as it reads, so the last of several
 * equal options wins. Unknown arguments are passed over without an error. Optional members stay
 * undefined unless they are given.
 */
export interface SetupOptions {
  name: string;
  diagArgs: string;
  skipDocs: boolean;
  skipSkill: boolean;
  lang: string;
  serve: boolean;
  parentWatchdog: boolean;
  port: number;
  json: boolean;
  help: boolean;
  init?: string;
  importExisting?: string;
  inspect?: string;
  createDesktop?: string;
  deploy?: string;
  diagnose?: string;
  debugContext?: string;
  cleanDebug?: string;
}

/**
 * Also replaces a port that is absent, 0 or not a number, since all of these are falsy after
 * Number.
 */
const DEFAULT_PORT = 8772;

type Flag = 'help' | 'skipDocs' | 'skipSkill' | 'serve' | 'parentWatchdog' | 'json';
/**
 * A new boolean member must be added to Flag; otherwise it lands here and the assignment of a
 * string no longer compiles.
 */
type Text = Exclude<keyof SetupOptions, Flag | 'port'>;

const FLAGS: ReadonlyMap<string, Flag> = new Map([
  ['--help', 'help'],
  ['-h', 'help'],
  ['--skip-docs', 'skipDocs'],
  ['--skip-skill', 'skipSkill'],
  ['--serve', 'serve'],
  ['--parent-watchdog', 'parentWatchdog'],
  ['--json', 'json'],
]);

const TEXTS: ReadonlyMap<string, Text> = new Map([
  ['--init', 'init'],
  ['--import-existing', 'importExisting'],
  ['--inspect', 'inspect'],
  ['--create-desktop', 'createDesktop'],
  ['--name', 'name'],
  ['--deploy', 'deploy'],
  ['--diagnose', 'diagnose'],
  ['--diag-args', 'diagArgs'],
  ['--debug-context', 'debugContext'],
  ['--clean-debug', 'cleanDebug'],
  ['--lang', 'lang'],
]);

/** Reads the command line. A value stands in the next argument, whatever it looks like, or behind an equals sign. */
export function parseSetupArgs(args: readonly string[]): SetupOptions {
  const options: SetupOptions = {
    name: '',
    diagArgs: '',
    skipDocs: false,
    skipSkill: false,
    lang: 'rust',
    serve: false,
    parentWatchdog: false,
    port: DEFAULT_PORT,
    json: false,
    help: false,
  };
  // A copy, because shift would empty the caller's array.
  const rest = [...args];
  for (let argument = rest.shift(); argument !== undefined; argument = rest.shift()) {
    // Without an equals sign inline is undefined and the next argument is consumed; "--name="
    // gives an empty string and consumes nothing.
    const [name = '', inline] = splitOnce(argument, '=');
    // Flags are compared whole, so "--serve=1" does not switch anything on.
    const flag = FLAGS.get(argument);
    const text = TEXTS.get(name);
    if (flag) options[flag] = true;
    else if (text) options[text] = inline ?? rest.shift() ?? '';
    else if (name === '--port') options.port = Number(inline ?? rest.shift()) || DEFAULT_PORT;
  }
  return options;
}

/**
 * Cuts at the first separator only: "--init=a=b" gives "--init" and "a=b".
 */
function splitOnce(text: string, separator: string): string[] {
  const at = text.indexOf(separator);
  return at < 0 ? [text] : [text.slice(0, at), text.slice(at + separator.length)];
}
