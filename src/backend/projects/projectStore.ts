import { readFileSync } from 'node:fs';
import { isMissing } from '../../node/readIfThere';
import { replaceFile } from '../../node/replaceFile';
import { errorText } from '../../shared/errorText';
import { isPlainObject } from '../../shared/settings/plainObjects';
import { Turns } from '../../shared/turns';
import { backendState } from '../context';
import { rememberPerFile } from '../paths/fileMemory';
import { _default_studio_state, repairStudioState, type StudioState } from './studioState';

/** The store is there and cannot be read. It is left as it is: what it holds may still be saved by hand. */
export class StoreUnreadableError extends Error {
  constructor(path: string, reason: string) {
    super(
      `The project store ${path} cannot be read (${reason}). Nothing was changed. Repair this file: moving it away empties the project list.`,
    );
  }
}

const turns = new Turns();

/** The store as it is now. The first call creates it. */
export async function load_studio_state(): Promise<StudioState> {
  const { state, mustBeSaved } = readStore(lastText);
  return mustBeSaved ? changeStudioState((fresh) => fresh) : state;
}

/**
 * Changes the store in its own turn: reads it, lets `change` work on it and writes it whole. Whatever takes longer
 * than a moment belongs before or after, not inside.
 */
export function changeStudioState<T>(change: (state: StudioState) => T): Promise<T> {
  return turns.take(backendState.STUDIO_STATE_FILE, async () => {
    const { state } = readStore();
    const result = change(state);
    await replaceFile(backendState.STUDIO_STATE_FILE, JSON.stringify(state, null, 2), { mode: 0o600 });
    return result;
  });
}

const readText = (path: string) => readFileSync(path, 'utf8');

/** Windows ask for the projects all the time. What is no file is read anyway, to learn why. */
const remembered = rememberPerFile(readText);
const lastText = (path: string) => remembered(path) ?? readText(path);

function readStore(read = readText): { state: StudioState; mustBeSaved: boolean } {
  const path = backendState.STUDIO_STATE_FILE;
  let content: unknown;
  try {
    content = JSON.parse(read(path));
  } catch (error) {
    if (isMissing(error)) return { state: _default_studio_state(), mustBeSaved: true };
    throw new StoreUnreadableError(path, errorText(error));
  }
  if (!isPlainObject(content)) throw new StoreUnreadableError(path, 'it holds no JSON object');
  if ('projects' in content && !Array.isArray(content.projects)) {
    throw new StoreUnreadableError(path, 'its "projects" is no list');
  }
  return repairStudioState(content);
}
