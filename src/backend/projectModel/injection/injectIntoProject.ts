/*
 * Makes a folder ready in one pass. The facts that settleProject works out are handed to each
 * later step, and one shared report collects what the steps did until it fills the result. The
 * order matters: skills are installed before the document manifest is written, because it lists
 * their paths, and the build targets are settled before the instructions, which are made from
 * them. The application's own folder skips documents, targets, instructions and starters.
 */
import { AuthoredText, type UiText } from '../../../shared/language/authoredText';
import { CURRENT_SKILL_VERSION } from '../../catalog/builtin/skillsAndTools';
import type { Catalogs } from '../../catalog/catalogs';
import { resolveContainedPath } from '../../paths/containment';
import { readAgentsTemplate } from '../harness/agentsTemplate';
import { type HarnessFacts, harnessBlock, instructionFiles } from '../harness/harnessBlock';
import { _merge_marker_block_file } from '../harness/markerBlock';
import { NO_BUILD_FILE } from '../inspection/classification/classify';
import { displayMismatch } from '../inspection/warnings';
import { LINK_LEAVES_PROJECT, projectFile } from '../projectFile';
import { archiveSuperseded } from '../skills/archiveSuperseded';
import { _inject_versioned_doc_library } from '../skills/copyDocuments';
import {
  DOC_MANIFEST_FILE,
  type DocManifest,
  pointerManifest,
  writeDocManifest,
} from '../skills/docManifest';
import { installSkills } from '../skills/installSkills';
import { writeStarters } from '../starters/writeStarters';
import { writeBuildTargets } from './buildTargets';
import { usesCargoForBoard, writeCargoConfig } from './cargoConfig';
import type { HarnessProject } from './harnessProject';
import { ignoreInExistingProject, ignoreInNewProject } from './ignoredRuntime';
import type { InjectOptions } from './options';
import { InjectionReport } from './report';
import { settleProject } from './settleProject';

export interface InjectionResult {
  ok: true;
  is_existing: boolean;
  is_desktop: boolean;
  project_type: string;
  language: string;
  /**
   * The real path that was worked in. It can differ from the one asked for, since the
   * application's sample is answered with the application's root.
   */
  target_dir: string;
  injected_files: string[];
  /**
   * Can name paths that injected_files lacks, because things left alone on purpose are noted here
   * without counting as injected.
   */
  file_actions: Record<string, string>;
  /**
   * Null whenever chooseDocuments yields none, for instance when documents are refused; no
   * manifest is written then.
   */
  doc_manifest: DocManifest | null;
  skill_version: string;
  skip_docs: boolean;
  skip_skill: boolean;
}

const DOCUMENTS_REFUSED = 'skipped (user opted out of documentation injection)';

/**
 * Makes a folder ready for coding agents and for building, running and deploying. What people wrote stays: their files
 * are only extended, and whatever gives way is kept in the project's archive.
 */
export async function inject_into_project(
  target_dir: string,
  options: InjectOptions,
  catalogs: Catalogs,
): Promise<InjectionResult> {
  const project = await settleProject(target_dir, options, catalogs);
  const { isSelfBootstrap, isExisting, desktop, lang, folder } = project;
  const report = new InjectionReport();

  const manifest = await chooseDocuments(project, options, catalogs, report);
  const { paths: skills, hasProfileSnapshot } = await installSkills(project, catalogs, report);
  if (manifest) {
    await archiveSuperseded(project, manifest, skills, catalogs, report);
    // The paths are known only after installSkills, so the manifest is completed here; written any
    // earlier, the file would lack them.
    manifest.skills = skills;
    // No contained path means no writing, which keeps a linked .agents folder from carrying the
    // manifest out of the project.
    const file = resolveContainedPath(folder, DOC_MANIFEST_FILE);
    if (file) await writeDocManifest(file, manifest);
  }
  if (isSelfBootstrap || usesCargoForBoard(project)) await writeCargoConfig(project, report);
  if (!isSelfBootstrap) {
    const build = await writeBuildTargets(project, options, report);
    // Later spreads win: a field returned by writeBuildTargets replaces the project's field of the
    // same name.
    const facts = { ...project, ...build, hasProfileSnapshot, warnings: portabilityNotes(project), manifest };
    await writeInstructions(project, facts, report);
    // Starters belong to new projects only. An existing one, or one whose sources are to be
    // preserved, just gets its runtime folder ignored.
    if (isExisting || project.preservesSources) {
      await ignoreInExistingProject(folder);
    } else {
      await writeStarters(project, build.mode, report);
      await ignoreInNewProject(folder);
    }
  }
  return {
    ok: true,
    is_existing: isExisting,
    is_desktop: desktop,
    project_type: project.project_type,
    language: lang,
    target_dir: folder,
    injected_files: report.injected_files,
    file_actions: report.file_actions,
    doc_manifest: manifest,
    skill_version: CURRENT_SKILL_VERSION,
    skip_docs: project.skipDocs,
    skip_skill: project.skipSkill,
  };
}

/** The project's document manifest, if it gets one. By default documents stay in the library of all projects. */
async function chooseDocuments(
  project: HarnessProject,
  { doc_injection_mode: mode }: InjectOptions,
  catalogs: Catalogs,
  report: InjectionReport,
): Promise<DocManifest | null> {
  if (project.isSelfBootstrap) return null;
  if (project.isOwnSourceTree) {
    report.note('docs/*', 'preserved (Kest repository native docs)');
    return null;
  }
  if (project.skipDocs) {
    for (const path of ['.agents/docs', DOC_MANIFEST_FILE]) report.note(path, DOCUMENTS_REFUSED);
    return null;
  }
  // Case and outer blanks do not count, and a missing or blank mode means pointer. So " Pointer "
  // stays with the shared library, while any other word copies the documents.
  if ((mode?.trim().toLowerCase() || 'pointer') === 'pointer') {
    report.add(DOC_MANIFEST_FILE, 'synced');
    report.note('.agents/docs', 'pointer-only (reads shared local document library via kestcli doc)');
    return pointerManifest(project);
  }
  const { doc_manifest, injected_docs } = await _inject_versioned_doc_library(project, catalogs.library);
  for (const path of injected_docs) report.add(path, 'synced');
  return doc_manifest;
}

/**
 * What holds for the project. Of one whose kind was chosen nobody expects a build file yet, and the pages of a program
 * that serves them need no display where it runs.
 */
function portabilityNotes({
  inspection,
  target_profile,
  stack_config: { surface },
}: HarnessProject): UiText[] {
  // Without a surface nothing is dropped. With "web" both the missing build file and the display
  // mismatch go; with another surface only the former.
  const beside = [
    ...(surface ? [NO_BUILD_FILE] : []),
    ...(surface === 'web' ? [displayMismatch(target_profile)] : []),
  ];
  const notes = inspection?.portability_warnings ?? [];
  // Notes are matched by key, not by wording. Plain notes that are no AuthoredText always stay.
  return notes.filter(
    (note) => !(note instanceof AuthoredText && beside.some(({ key }) => key === note.key)),
  );
}

/** Writes the block of instructions into the files that coding agents read first. */
async function writeInstructions(
  { folder, desktop, isOwnSourceTree, skipDocs }: HarnessProject,
  facts: HarnessFacts,
  report: InjectionReport,
): Promise<void> {
  if (isOwnSourceTree) {
    report.note('AGENTS.md', 'preserved (Kest repository native AGENTS.md)');
    return;
  }
  const files = instructionFiles(folder);
  if (skipDocs) {
    for (const path of files) report.note(path, DOCUMENTS_REFUSED);
    return;
  }
  // Built once, so all instruction files carry the same block.
  const block = harnessBlock(await readAgentsTemplate(desktop), facts);
  for (const path of files) {
    const file = projectFile(folder, path);
    // A path for which projectFile yields nothing is not written; the report then gives the reason
    // instead of a merge result.
    report.add(path, file ? await _merge_marker_block_file(file, block) : LINK_LEAVES_PROJECT);
  }
}
