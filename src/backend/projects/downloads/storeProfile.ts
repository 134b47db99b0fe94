/*
 * Writes a board profile as a JSON entry with a readable README beside it, and records the ids of
 * installed profiles in the studio state. Storing and noting are separate steps: callers store
 * first and note the id once the rest of their install has run.
 */
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile, replaceJsonFile } from '../../../node/replaceFile';
import { textList, trimmed } from '../../../shared/jsonValues';
import type { JsonValue } from '../../../shared/settings/records';
import { backendState, DOWNLOADED_BOARD_ENTRY_FILE, LEGACY_DOWNLOADED_BOARD_ENTRY_FILE } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { changeStudioState } from '../projectStore';

type Fact = 'name' | 'version' | 'package_id' | 'soc' | 'display' | 'peripherals';
type ProfileFacts = { [name in Fact]?: JsonValue };

/**
 * Puts a profile with a summary for people among the downloads. Answers its folder, or nothing when a link is on the
 * way: then nothing was written.
 */
export async function storeProfile(
  id: string,
  profile: ProfileFacts,
  lastFact: string,
): Promise<string | undefined> {
  const place = (name: string) =>
    resolveContainedPath(backendState.DOWNLOADS_DIR, join('profiles', id, name));
  const entry = place(DOWNLOADED_BOARD_ENTRY_FILE);
  const readme = place('README.md');
  const former = place(LEGACY_DOWNLOADED_BOARD_ENTRY_FILE);
  // Both paths are settled before the first write, so a refusal cannot leave an entry without its
  // README.
  if (!entry || !readme) return undefined;
  await replaceJsonFile(entry, profile);
  // The file under the former name goes only after the new entry is in place, so a failed write
  // does not lose it. With force, a file that is not there is no error.
  if (former) await rm(former, { force: true });
  await replaceFile(readme, summaryOf(id, profile, lastFact));
  return dirname(entry);
}

export function noteInstalledProfile(id: string): Promise<void> {
  return changeStudioState((state) => {
    // Keeps the list free of duplicates when a profile is downloaded again.
    if (!state.installed_profiles.includes(id)) state.installed_profiles.push(id);
  });
}

function summaryOf(id: string, profile: ProfileFacts, lastFact: string): string {
  const facts = [
    ['Profile ID', id],
    ['Package ID', trimmed(profile.package_id) || `pkg.board.${id}`],
    ['SoC', trimmed(profile.soc)],
    ['Display', trimmed(profile.display)],
    ['Peripherals', textList(profile.peripherals).join(', ')],
  ];
  // The last fact comes from the caller as a finished line, a digest or a list of documents, and
  // so gets no label or backticks here.
  const lines = [...facts.map(([label, value]) => `- ${label}: \`${value}\``), `- ${lastFact}`];
  return `# ${trimmed(profile.name)} (v${trimmed(profile.version) || '1.0.0'})\n\n${lines.join('\n')}\n`;
}
