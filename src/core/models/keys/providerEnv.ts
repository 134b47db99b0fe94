import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '../../../node/replaceFile';
import type { CredentialSource } from '../../../shared/agents/providerStatus';
import { KEY_SOURCES } from '../../../shared/agents/providers';
import type { Environment } from '../../../shared/environment';
import { Turns } from '../../../shared/turns';
import { type Assignment, readAssignments, withAssignment } from './dotenv';

const HEADING = '# Provider API keys managed by Kest. Keep this file private (0o600).\n';
/** One character a byte: keys are ASCII, and what a person wrote beside them stays, in whatever encoding. */
const BYTES = 'latin1';

/** Puts back what held before a save, unless the provider's key has been saved again since. */
export type UndoSave = () => Promise<void>;

/**
 * The API keys: those of the private key file, else those of the environment. An empty key in the file hides the
 * environment's.
 */
export class ProviderEnv {
  /** Why the file could not be loaded. */
  error: string | null = null;
  readonly #ambient: Environment;
  readonly #turns = new Turns();
  readonly #lastSaves = new Map<string, UndoSave>();
  #saved = new Map<string, Assignment>();

  constructor(
    readonly path: string,
    ambient: Environment,
  ) {
    this.#ambient = Object.fromEntries(
      KEY_SOURCES.map(({ reference }) => [reference, ambient[reference]?.trim()]),
    );
  }

  async load(): Promise<void> {
    try {
      this.#publish(await this.#read());
      // A copy from a backup may be readable by others.
      await chmod(this.path, 0o600).catch(() => {});
    } catch {
      this.error =
        'Could not read the private API key file. Check permissions on the application data folder.';
    }
  }

  getKeyValue(provider: string): string | undefined {
    const name = keyVariableOf(provider);
    return (name && (this.#saved.get(name)?.value ?? this.#ambient[name])) || undefined;
  }

  getSource(provider: string): CredentialSource {
    if (!this.getKeyValue(provider)) return 'none';
    return this.#saved.has(keyVariableOf(provider) ?? '') ? 'env-file' : 'environment';
  }

  /** An empty key removes the provider's. A save that fails changes nothing. */
  save(provider: string, apiKey: string): Promise<UndoSave> {
    return this.#turns.take(this.path, async () => {
      const name = keyVariableOf(provider);
      if (!name) throw new Error(`Unsupported provider: ${provider}`);
      const key = checkedKey(apiKey);
      const before = await this.#read();
      const after = withAssignment(before, name, `${name}='${key}'\n`);
      if (readAssignments(after).get(name)?.value !== key) {
        throw new Error('Could not safely encode API key into .env format.');
      }
      await this.#write(after);
      return this.#undoing(name, readAssignments(before).get(name)?.text ?? '');
    });
  }

  #undoing(name: string, earlier: string): UndoSave {
    const undo: UndoSave = () =>
      this.#turns.take(this.path, async () => {
        if (this.#lastSaves.get(name) !== undo) return;
        await this.#write(withAssignment(await this.#read(), name, earlier));
      });
    this.#lastSaves.set(name, undo);
    return undo;
  }

  async #read(): Promise<string> {
    await mkdir(dirname(this.path), { recursive: true, mode: 0o700 });
    await writeFile(this.path, HEADING, { flag: 'wx', mode: 0o600 }).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'EEXIST') throw error;
    });
    return readFile(this.path, BYTES);
  }

  async #write(file: string): Promise<void> {
    await replaceFile(this.path, Buffer.from(file, BYTES), { mode: 0o600 });
    this.#publish(file);
  }

  #publish(file: string): void {
    this.#saved = readAssignments(file);
    this.error = null;
  }
}

export function keyVariableOf(provider: string): string | undefined {
  return KEY_SOURCES.find((source) => source.provider === provider)?.reference;
}

function checkedKey(apiKey: string): string {
  const key = apiKey.trim();
  if (!/^[!-~]*$/.test(key)) throw new Error('Use a printable ASCII API key without spaces.');
  if (key.includes("'")) throw new Error('Paste the API key without surrounding single quotes.');
  return key;
}
