/*
 * Lets the user pick a path in a dialog that the page draws. `choose` sends a folder's listing to
 * the window, and `receive` brings back either a folder to list next or the final choice. Both
 * meet in two fields that belong to the latest question, so a new question ends the one before.
 */
import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import type { LayerMessage } from '../page/types';
import type { PageWindow } from '../pages/pageWindow';
import type { ChooserLabels } from '../types';
import type { ChooserRequest } from './systemChooser';

type ChooserWindow = Pick<PageWindow, 'command' | 'on'>;

/** Asks with a dialog in the page, where the system has none. One question stands at a time. */
export class PageChooser {
  #finish: (path: string | undefined) => void = () => {};
  #browse: (folder: string) => void = () => {};

  choose(window: ChooserWindow, request: ChooserRequest, labels: ChooserLabels): Promise<string | undefined> {
    // Without an open question this does nothing, since a settled promise ignores further calls.
    this.#finish(undefined);
    const { title, files, start = homedir() } = request;
    let isOpen = true;
    const chosen = new Promise<string | undefined>((finish) => {
      this.#finish = finish;
    });
    // A page that is closed or reloaded takes its dialog with it.
    const cancel = () => this.#finish(undefined);
    const stopListening = [window.on('closed', cancel), window.on('navigated', cancel)];
    this.#browse = async (folder) => {
      // A folder that cannot be read appears empty, and its parent is still there to go back to.
      const entries = await listFolder(folder, request).catch(() => []);
      // The question may have ended while the folder was read; showing the result would bring the
      // dialog back.
      if (!isOpen) return;
      window.command('showChooser', { title, folder, parent: dirname(folder), entries, files, labels });
    };
    this.#browse(start);
    return chosen.finally(() => {
      isOpen = false;
      // If a new question in the same window ended this one, this still runs before the new
      // listing, which has to wait for the disk, so the null does not close the new dialog.
      window.command('showChooser', null);
      for (const stop of stopListening) stop();
    });
  }

  receive(message: Extract<LayerMessage, { browse: string } | { chosen: string | null }>): void {
    if ('browse' in message) this.#browse(message.browse);
    else this.#finish(message.chosen === null ? undefined : resolve(message.chosen));
  }
}

async function listFolder(folder: string, { files, filters = [] }: ChooserRequest) {
  const extensions = filters.flatMap((filter) => filter.extensions);
  // With `json` as the extension, `a.json` fits but `ajson` and `a.JSON` do not; without
  // extensions every name fits.
  const fits = (name: string) =>
    extensions.length === 0 || extensions.some((extension) => name.endsWith(`.${extension}`));
  const names = (await readdir(folder)).filter((name) => !name.startsWith('.'));
  const entries = await Promise.all(
    names.map(async (name) => {
      const path = join(folder, name);
      // `stat` follows links, so a link to a folder can be browsed; an entry that cannot be
      // examined counts as a file.
      const isFolder = await stat(path).then(
        (found) => found.isDirectory(),
        () => false,
      );
      return { name, path, isFolder };
    }),
  );
  // Folders stay whatever the filters say and come first: for a file `a` and a folder `b` the
  // difference is 1 - 0, which puts `b` ahead.
  return entries
    .filter(({ name, isFolder }) => isFolder || (files && fits(name)))
    .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name));
}
