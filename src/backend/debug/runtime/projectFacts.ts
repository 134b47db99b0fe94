import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { runCommand } from '../../../node/process/runCommand';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { readJsonRecord } from '../../paths/jsonRecords';
import { resolveRealPath } from '../../paths/realPath';
import { _iter_project_source_files } from '../../projectModel/discovery/sourceWalk';
import { findRecordOf } from '../../projectModel/inspection/registeredProject';
import { LOCAL_DESKTOP } from '../../projectModel/manifest/installPaths';
import {
  type DeployManifest,
  readDeployManifest,
  targetList,
} from '../../projectModel/manifest/readManifest';
import type { TargetRecord } from '../../projectModel/manifest/targetRecord';
import { _is_desktop_target } from '../../projectModel/rules/projectTypes';
import { _detect_project_lang } from '../../projectModel/stacks/stackGuess';

const BUILD_MANIFESTS = [
  'Cargo.toml',
  'package.json',
  'tsconfig.json',
  'Makefile',
  'CMakeLists.txt',
  'Kbuild',
  'go.mod',
  'pyproject.toml',
  'ipc-deploy.json',
];

/** When the sources of a project changed last, in seconds; 0 when it has none. Of large projects a part speaks for all. */
export async function _compute_project_source_mtime(projectDir: string): Promise<number> {
  const root = resolveRealPath(projectDir);
  const files = [
    ...BUILD_MANIFESTS.map((name) => join(root, name)),
    ...(await _iter_project_source_files(root, 200)),
  ];
  const times = await Promise.all(
    files.map((file) =>
      stat(file).then(
        ({ mtimeMs }) => mtimeMs,
        () => 0,
      ),
    ),
  );
  return Math.round(Math.max(...times)) / 1000;
}

export async function _resolve_git_head_short(projectDir: string): Promise<string> {
  const { rc, stdout } = await runCommand(['git', 'rev-parse', '--short', 'HEAD'], {
    cwd: projectDir,
    timeout: 3,
  });
  return rc === 0 && stdout ? stdout : 'untracked';
}

/** The stack that a folder's files speak for. */
export const detectProjectLangLocal = _detect_project_lang;

export interface ProjectMeta {
  isDesktop: boolean;
  /** The project's record in the project store. */
  studioEntry: JsonObject | undefined;
  manifest: DeployManifest | undefined;
}

/** What the project store and the deploy manifest say about a folder. Neither is created or repaired for it. */
export async function lookupProjectMetaSafe(root: string): Promise<ProjectMeta> {
  const manifest = readDeployManifest(root);
  const studioEntry = await findStudioEntry(root);
  const first = manifest && targetList(manifest)[0];
  const target = isJsonObject(first) ? first : {};
  const lang = firstText('lang', target, studioEntry) ?? (await detectProjectLangLocal(root));
  return { isDesktop: runsHere({ ...target, lang }, { studioEntry, manifest }), studioEntry, manifest };
}

/** Whether a target runs on this computer. What it does not say itself holds for its whole project. */
export function runsHere(
  target: TargetRecord,
  { studioEntry, manifest }: Partial<Pick<ProjectMeta, 'studioEntry' | 'manifest'>>,
): boolean {
  return (
    target.target_bin_path === LOCAL_DESKTOP ||
    _is_desktop_target(
      firstText('target_profile', target, manifest, studioEntry),
      firstText('template', studioEntry),
      firstText('abi', target, studioEntry),
      firstText('lang', target, studioEntry),
      firstText('project_type', target, manifest, studioEntry),
    )
  );
}

/** What the first record that says something under this name says. */
export function firstText(name: string, ...records: (TargetRecord | undefined)[]): string | undefined {
  return records.map((record) => trimmed(record?.[name])).find((text) => text !== '');
}

async function findStudioEntry(root: string): Promise<JsonObject | undefined> {
  const projects = readJsonRecord(backendState.STUDIO_STATE_FILE)?.projects;
  return Array.isArray(projects) ? findRecordOf(root, projects.filter(isJsonObject)) : undefined;
}
