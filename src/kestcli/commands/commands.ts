/*
 * Turns the words of a command line into one answer object. A table holds for each command its
 * usage, its description and the function that runs it; the guide is printed from the same table.
 * answerTo finds the command, takes off its subject, builds the Call, brings the library up to
 * date unless the command declines that, and then runs it. Failures thrown on the way are caught
 * there and become answers too.
 */
import type { Environment } from '../../shared/environment';
import { errorText } from '../../shared/errorText';
import { fail, ToolFailure } from '../failure';
import { indexMap, list, recommend } from './browse';
import { Call } from './call';
import { importDocument, saveDownload, validate } from './keep';
import { blob, outline, read } from './read';

interface Command {
  /** With "<" in front when an id or a digest comes first. */
  takes: string;
  does: string;
  /**
   * Has to work synchronously: answerTo spreads the result, and a promise would leave nothing but
   * "ok" while its failure escaped the catch.
   */
  run(call: Call): object;
  /** It does not begin by adding what the application has brought: it may have to write nothing, or does so itself. */
  seedsNothing?: true;
}

const FILTERS =
  '[--all] [--q <words>] [--persona|--project-type|--board|--stack|--module|--kind|--catalog|--group|--tag|--source|--intent|--concept <name>]';
const PAGES = '[--cursor <next_cursor>] [--max-bytes <n>]';

/**
 * The key is the word after "doc", and the guide lists the commands in this order. A new flag also
 * has to be known to readFlags, which refuses the others.
 */
const COMMANDS: Record<string, Command> = {
  'index-map': {
    takes: `${FILTERS} ${PAGES}`,
    does: 'Start here: the documents of this project, and when to read each. --all looks beyond the project.',
    run: indexMap,
  },
  outline: {
    takes: `<doc_id> [--q <words of a heading>] [--file <path>] ${PAGES}`,
    does: 'The sections of a document, with their sizes.',
    run: outline,
  },
  read: {
    takes: `<doc_id> [--section <section_id>] [--file <path>] ${PAGES}`,
    does: 'The text of one section, or of the whole document.',
    run: read,
  },
  list: { takes: `${FILTERS} [--limit <n>] ${PAGES}`, does: 'Documents with all their facts.', run: list },
  recommend: {
    takes: '--stdin',
    does: 'The documents for {persona, project_type, board, stack, modules}.',
    run: recommend,
  },
  manifest: {
    takes: '<doc_id>',
    does: 'What the library keeps about a document.',
    run: ({ store, subject }) => ({ manifest: store.get(subject) }),
  },
  manifests: { takes: '', does: 'The same for all.', run: ({ store }) => ({ manifests: store.manifests() }) },
  blob: { takes: '<digest> [--range <first>-[<last>]]', does: 'Stored bytes, in base64.', run: blob },
  verify: {
    takes: '--stdin',
    does: 'Checks what "import" would take, and writes nothing.',
    // dry_run stands last, so that a request with "dry_run": false cannot make a verification
    // write.
    run: (call) => importDocument(call, { ...call.input(), dry_run: true }),
    seedsNothing: true,
  },
  import: {
    takes: '--stdin',
    does: 'Adds {file_path | dir_path | markdown | files, metadata, overwrite}.',
    // The request goes through as it is: with "dry_run": true, an import writes nothing either.
    run: (call) => importDocument(call, call.input()),
    seedsNothing: true,
  },
  'save-download': {
    takes: '--stdin',
    does: 'Adds a document that a resource server has sent.',
    run: saveDownload,
    seedsNothing: true,
  },
  remove: {
    takes: '<doc_id>',
    does: 'Deletes a document for all projects.',
    run: ({ seeds, subject }) => {
      seeds.removeForGood(subject);
      return { doc_id: subject };
    },
  },
  seed: {
    takes: '[--overwrite]',
    does: 'Brings back the documents that come with the application.',
    run: (call) => call.seeds.restore(call.has('overwrite')),
    seedsNothing: true,
  },
  validate: { takes: '', does: 'Checks every document against its digests.', run: validate },
};

const HELP = ['', 'guide', 'help', '--help', '-h'];

/** Runs one command line. Never fails: every outcome is an answer. */
export function answerTo(
  [family = '', name = '', ...words]: string[],
  environment: Environment,
): { ok: boolean } {
  try {
    // After "doc" the second word is looked up, otherwise the first. Thus "kestcli", "kestcli doc"
    // and "kestcli help" all print the guide.
    if (HELP.includes(family === 'doc' ? name : family)) return { ok: true, ...guide() };
    // Without hasOwn, a name such as "constructor" would find an inherited member of the object
    // and pass for a command.
    const command = family === 'doc' && Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined;
    if (!command) fail(400, 'unknown_command', 'No such command. "kestcli doc guide" lists them.');
    // Taking the subject off leaves only flags for Call. The first word is taken whatever it is:
    // in "read --file x" the subject becomes "--file", and "x" is then refused as a flag.
    const subject = command.takes.startsWith('<') ? (words.shift() ?? '') : '';
    const call = new Call(subject, words, environment);
    // Has to come before the run, so that the command already sees the documents that come with
    // the application.
    if (!command.seedsNothing) keepUpIfAllowed(call);
    return { ok: true, ...command.run(call) };
  } catch (error) {
    // A ToolFailure carries its finished answer, with status and code. Other errors, such as those
    // of the file system, become a 500.
    if (error instanceof ToolFailure) return error.answer;
    // Held in a constant because TypeScript refuses extra fields in a literal that is returned as
    // { ok: boolean }.
    const failure = { ok: false, status: 500, error_code: 'library_failed', error: errorText(error) };
    return failure;
  }
}

function guide() {
  return {
    about:
      'The documents that all projects share. Every command prints one JSON object; while its next_cursor is not null, there is more.',
    commands: Object.entries(COMMANDS).map(([name, { takes, does }]) => ({
      usage: `kestcli doc ${name} ${takes}`.trim(),
      does,
    })),
  };
}

/** An agent in a sandbox may read the library and not write to it: what is there serves it. */
function keepUpIfAllowed({ seeds, store }: Call): void {
  try {
    seeds.keepUp();
  } catch (error) {
    // With documents in the library the failed update is passed over, and the command works with
    // what is there. An empty library would only give misleading answers, so there the cause is
    // reported.
    if (store.ids().length === 0) throw error;
  }
}
