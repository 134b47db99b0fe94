/*
 * Compares the manifest that a former run left in the project with what the present run installs,
 * and moves the difference into the archive. The stored manifest is read once and handed to three
 * steps, for the board's snapshot, the documents and the skills. It must therefore still be the
 * old one: after the new manifest is written, there would be no difference to find. Documents and
 * skills that the old manifest does not list stay where they are. Moved snapshots and skills are
 * noted in the report, moved documents are not.
 */
import { basename, join } from 'node:path';
import { isSafeCatalogId } from '../../../shared/documents/safeNames';
import { isJsonObject, textList } from '../../../shared/jsonValues';
import { DESKTOP_PROFILE_ID } from '../../../shared/projects/defaults';
import type { JsonObject } from '../../../shared/settings/records';
import type { Catalogs } from '../../catalog/catalogs';
import { resolveContainedDocDestination } from '../../catalog/documents/documentPlace';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { moveToInactive } from '../inactiveArchive';
import type { HarnessProject } from '../injection/harnessProject';
import type { InjectionReport } from '../injection/report';
import { PROJECT_TYPES } from '../rules/projectTypes';
import { DOC_MANIFEST_FILE, type DocManifest } from './docManifest';
import { PROFILE_SNAPSHOT_FILE } from './profileSnapshot';
import { BOARD_SKILL, BOARD_SKILL_FOLDER, SKILLS_FOLDER, skillFile } from './skillNames';

/** Moves what an earlier run installed, and this one did not, into the project's archive. */
export async function archiveSuperseded(
  project: HarnessProject,
  manifest: DocManifest,
  skills: readonly string[],
  catalogs: Catalogs,
  report: InjectionReport,
): Promise<void> {
  const previous = readJsonRecord(join(project.folder, DOC_MANIFEST_FILE));
  if (!previous) return;
  await archiveSnapshot(project, previous, report);
  await archiveDocuments(project, previous, manifest, catalogs);
  await archiveSkills(project, textList(previous.skills), skills, catalogs, report);
}

/** What is known about a board is of no use once no target runs on one. */
async function archiveSnapshot(
  { folder, boardProfile, skipSkill }: HarnessProject,
  { target_profile: former }: JsonObject,
  report: InjectionReport,
): Promise<void> {
  // The snapshot goes when the project had a board's profile before and has no board now. With
  // skills opted out it stays.
  if (boardProfile || skipSkill || !former || former === DESKTOP_PROFILE_ID) return;
  const place = await moveToInactive(
    folder,
    PROFILE_SNAPSHOT_FILE,
    (stamp) => `hardware-profile-${stamp}.json`,
  );
  if (place) report.note(PROFILE_SNAPSHOT_FILE, `archived at ${place}`);
}

/** An older guide that the library does not know any more. */
const GUI_GUIDE = { id: 'module.gui', path: '.agents/docs/module/gui.md' };

/**
 * A former document goes when the library still knows its path and the new manifest does not list
 * it.
 */
async function archiveDocuments(
  { folder }: HarnessProject,
  { documents }: JsonObject,
  manifest: DocManifest,
  catalogs: Catalogs,
): Promise<void> {
  // The manifest is a file in the project and may hold anything: a value that is no list counts as
  // empty, and entries that are no objects are dropped.
  const former = Array.isArray(documents) ? documents.filter(isJsonObject) : [];
  if (former.length === 0) return;
  const active = new Set(manifest.documents.map(({ rel_path }) => rel_path));
  const known = new Set((await catalogs.documents()).map(({ rel_path }) => rel_path));
  for (const { rel_path: path } of former) {
    // A listed path that the catalog lacks may be the user's own document, so it stays.
    if (typeof path !== 'string' || !known.has(path) || active.has(path)) continue;
    // The path was read from the project, so it has to resolve to an allowed place before anything
    // is moved.
    const file = resolveContainedDocDestination(folder, path);
    if (file && isFile(file)) await moveToInactive(folder, path, (stamp) => `${stamp}/${basename(path)}`);
  }
  // The loop passes over this guide because the catalog has no such path. It is recognized by its
  // id instead.
  if (former.some(({ doc_id }) => doc_id === GUI_GUIDE.id) && isFile(join(folder, GUI_GUIDE.path))) {
    await moveToInactive(folder, GUI_GUIDE.path, (stamp) => `gui-guide-${stamp}.md`);
  }
}

/** Skills for screens, which are gone whatever the user wants to have installed. */
const GUI_SKILLS = ['kest-gui', 'varnet-gui'];

async function archiveSkills(
  { folder, skipSkill }: HarnessProject,
  former: readonly string[],
  present: readonly string[],
  catalogs: Catalogs,
  report: InjectionReport,
): Promise<void> {
  // Without skills nothing is present, and the full list of names would clear away all that was
  // installed before. So an opt-out narrows the candidates to the skills for screens.
  for (const name of skipSkill ? GUI_SKILLS : installedNames(former, catalogs)) {
    const path = skillFile(name);
    // Most candidates are built from prefixes and keys. The old manifest has to list one too, or a
    // user's folder that happens to have such a name would be moved.
    if (!former.includes(path) || present.includes(path)) continue;
    // The whole folder moves, with whatever else lies beside SKILL.md.
    const place = await moveToInactive(folder, `${SKILLS_FOLDER}/${name}`, (stamp) => `${name}-${stamp}`);
    if (!place) continue;
    report.note(path, `archived at ${place}`);
    // The board skill's folder may have an entry of its own by now, such as "left in place", which
    // no longer holds after the move.
    if (name === BOARD_SKILL && report.file_actions[BOARD_SKILL_FOLDER]) {
      report.note(BOARD_SKILL_FOLDER, `archived at ${place}`);
    }
  }
}

/** The names under which skills have been installed, by this version or an older one. */
function installedNames(former: readonly string[], catalogs: Catalogs): Set<string> {
  const keys = [...PROJECT_TYPES, ...Object.keys(catalogs.modules)];
  // Takes "removed" out of ".agents/skills/removed/SKILL.md"; paths of another form yield nothing.
  // The pattern would also accept ".." as a name, hence the test of the listed names below.
  const listed = former.flatMap((path) => /^\.agents\/skills\/([^/]+)\/SKILL\.md$/.exec(path)?.[1] ?? []);
  return new Set([
    ...['kest-', 'varnet-'].flatMap((prefix) => keys.map((key) => prefix + key)),
    BOARD_SKILL,
    ...GUI_SKILLS,
    ...listed.filter((name) => isSafeCatalogId(name)),
  ]);
}
