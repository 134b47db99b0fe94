import { chmodSync, lstatSync, readdirSync, rmdirSync, rmSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from './attempt';

/** Removes a folder whatever modes a gate has left in it. Follows no link and never fails. */
export function removeTree(folder: string): void {
  attempt(() => {
    if (lstatSync(folder).isDirectory()) removeFolder(folder);
  });
  // For what is left: names that are no text, and what Windows holds on to for a moment.
  attempt(() => rmSync(folder, { recursive: true, force: true, maxRetries: 2 }));
}

function removeFolder(folder: string): void {
  attempt(() => chmodSync(folder, 0o700));
  const entries = attempt(() => readdirSync(folder, { withFileTypes: true })) ?? [];
  // A copy's own files go last: they tell a next start whose it was, should this one be killed meanwhile.
  for (const entry of entries) if (entry.isDirectory()) removeFolder(join(folder, entry.name));
  for (const entry of entries) if (!entry.isDirectory()) attempt(() => unlinkSync(join(folder, entry.name)));
  attempt(() => rmdirSync(folder));
}
