import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { type Environment, readVariable } from '../../shared/environment';
import { isJsonObject } from '../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../shared/settings/records';
import { fail } from '../failure';
import type { PageWish } from '../reading/pages';
import { Seeds } from '../store/seeding';
import { Store } from '../store/store';

const SWITCHES = ['all', 'stdin', 'overwrite'];
const VALUES = [
  ...['persona', 'project-type', 'board', 'stack', 'module', 'kind', 'catalog', 'group', 'tag', 'source'],
  ...['intent', 'concept', 'q', 'limit', 'cursor', 'max-bytes', 'section', 'file', 'range'],
];

/** An agent pays for every byte, and its own tools cut off what is much longer. */
const AGENT_PAGE_BYTES = 24 * 1024;
/** Written as JSON, this still fits into one answer. */
const MAX_PAGE_BYTES = 5 * 1024 * 1024;

/** One run of a command: what it was given, and the library that it works on. */
export class Call {
  readonly store: Store;
  readonly seeds: Seeds;
  private readonly flags: Map<string, string>;

  constructor(
    /** The id or digest after the command's name. */
    readonly subject: string,
    words: string[],
    private readonly environment: Environment,
  ) {
    this.flags = readFlags(words);
    const root = this.variable('KEST_REPO_ROOT');
    const data = this.variable('KEST_DATA_DIR') || (root && join(root, 'artifacts'));
    if (!data) fail(500, 'no_data_dir', 'Run kestcli in a terminal of Pelm, or set KEST_DATA_DIR.');
    this.store = new Store(resolve(data, 'doc-library'));
    this.seeds = new Seeds(this.store, root);
  }

  has(flag: string): boolean {
    return this.flags.has(flag);
  }

  /** Empty when the flag is not given. */
  text(flag: string): string {
    return this.flags.get(flag)?.trim() ?? '';
  }

  variable(name: `KEST_${string}`): string {
    return readVariable(this.environment, name);
  }

  /** A limit of 0 is none. */
  page(): PageWish {
    const usual = this.variable('KEST_CLI_AGENT_MODE') === '1' ? AGENT_PAGE_BYTES : MAX_PAGE_BYTES;
    return {
      cursor: this.count('cursor'),
      limit: this.count('limit') || undefined,
      maxBytes: Math.min(this.count('max-bytes') || usual, MAX_PAGE_BYTES),
    };
  }

  /** The record on standard input. */
  input(): JsonObject {
    if (!this.has('stdin'))
      fail(400, 'invalid_arguments', 'Give --stdin, and a JSON object on standard input.');
    const text = readFileSync(0, 'utf8');
    try {
      const value: JsonValue = JSON.parse(text);
      if (isJsonObject(value)) return value;
    } catch {
      // Told below, like any other input that is no record.
    }
    return fail(400, 'invalid_input', 'Standard input does not hold a JSON object.');
  }

  private count(flag: string): number {
    const text = this.text(flag);
    return /^\d*$/.test(text)
      ? Number(text)
      : fail(400, 'invalid_arguments', `--${flag} takes a whole number.`);
  }
}

/** The word after a flag is its value, whatever it looks like. */
function readFlags(words: string[]): Map<string, string> {
  const flags = new Map<string, string>();
  const rest = [...words];
  for (let word = rest.shift(); word !== undefined; word = rest.shift()) {
    const [, name = '', attached] = /^--([a-z-]+)(?:=(.*))?$/s.exec(word) ?? [];
    const value = SWITCHES.includes(name)
      ? ''
      : VALUES.includes(name)
        ? (attached ?? rest.shift())
        : undefined;
    if (value === undefined) {
      fail(400, 'invalid_arguments', `Cannot use '${word}' here. "kestcli doc guide" lists the commands.`);
    }
    flags.set(name, value);
  }
  return flags;
}
