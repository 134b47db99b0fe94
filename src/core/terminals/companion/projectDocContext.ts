/*
 * Works out persona, project type, board, languages and modules from JSON manifests around a
 * terminal's folder. The nearest `ipc-deploy.json` supplies the facts if there is one; otherwise
 * the document manifest does. Modules come from the document manifest in both cases. Files that
 * are missing or unreadable count as absent, so the answer may be nearly empty but reading them
 * does not throw.
 */
import { readFileSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { parseJsonFile } from '../../../shared/jsonValues';
import type { WorkbenchPersona } from '../../../shared/persona';
import { DESKTOP_PROFILE_ID } from '../../../shared/projects/defaults';
import { isPlainObject } from '../../../shared/settings/plainObjects';

const BOARD_PROJECT_TYPES = ['arm-embedded-app', 'bsp-driver-dts'];
/**
 * Counts the starting folder itself, so the search climbs two levels at most.
 */
const SEARCHED_FOLDERS = 3;

/** What is known of the project that a terminal works in. */
export interface ProjectDocContext {
  persona?: WorkbenchPersona;
  projectType?: string;
  boardId?: string;
  stacks: string[];
  modules: string[];
}

type Json = Record<string, unknown>;

export function resolveProjectDocContext(cwd: string, hint?: WorkbenchPersona): ProjectDocContext {
  const start = resolve(cwd || '.');
  const found = findDeployManifest(start);
  // Read beside the deploy manifest when one was found, otherwise only in the starting folder: the
  // parents are not searched for it.
  const documents = readJsonFileSafe(join(found?.folder ?? start, '.agents', 'doc-manifest.json'));
  const facts = found ? deployFacts(found.manifest) : documentFacts(documents ?? {});
  // The caller's hint wins. Without one, a persona is derived from a deploy manifest only.
  const persona = hint ?? (found ? personaOf(facts) : undefined);
  // A desktop persona hides the board even if the manifest names one.
  const isBoard = facts.profile && !isDesktopProfile(facts.profile) && persona !== 'kest-desktop';
  return {
    persona,
    projectType: facts.projectType || undefined,
    boardId: isBoard ? facts.profile : undefined,
    stacks: facts.stacks,
    modules: texts(documents?.modules),
  };
}

interface ProjectFacts {
  projectType: string;
  profile: string;
  stacks: string[];
}

function findDeployManifest(start: string): { folder: string; manifest: Json } | undefined {
  let folder = start;
  for (let level = 0; level < SEARCHED_FOLDERS; level++) {
    const manifest = readJsonFileSafe(join(folder, 'ipc-deploy.json'));
    if (manifest) return { folder, manifest };
    // At the top of the file system `dirname` answers the same folder, so the loop relies on its
    // count to end.
    folder = dirname(folder);
  }
  return undefined;
}

function deployFacts(manifest: Json): ProjectFacts {
  const lists = [manifest.targets, manifest.applications];
  // The first list that is an array is taken, even an empty one: `targets: []` hides
  // `applications`.
  const targets: unknown[] = lists.find((list) => Array.isArray(list)) ?? [];
  // Entries that are no objects become empty ones, so the primary target stays the first entry of
  // the list.
  const records = targets.map((target) => (isPlainObject(target) ? target : {}));
  const [primary = {}] = records;
  return {
    projectType: text(primary.project_type) || text(manifest.project_type),
    profile: text(primary.target_profile) || text(manifest.target_profile),
    stacks: texts(records.map((target) => target.lang)),
  };
}

function documentFacts(manifest: Json): ProjectFacts {
  return {
    projectType: text(manifest.project_type),
    profile: text(manifest.target_profile),
    stacks: texts([manifest.tech_stack]),
  };
}

function personaOf({ projectType, profile }: ProjectFacts): WorkbenchPersona | undefined {
  const hasBoard = profile !== '' && !isDesktopProfile(profile);
  // Asked before the desktop, so a board's profile outweighs the project type `desktop-app`.
  if (hasBoard || BOARD_PROJECT_TYPES.includes(projectType)) return 'kest-arm';
  const isDesktop = projectType === 'desktop-app' || profile === DESKTOP_PROFILE_ID;
  return isDesktop ? 'kest-desktop' : undefined;
}

const isDesktopProfile = (profile: string) => profile.startsWith('desktop.');

function readJsonFileSafe(path: string): Json | undefined {
  try {
    // A project may link to a device: reading it would never end.
    if (!statSync(path).isFile()) return undefined;
    const value: unknown = parseJsonFile(readFileSync(path, 'utf8'));
    // An array counts as a manifest without facts, which ends the search; other values that are no
    // objects let it go on to the parent.
    if (Array.isArray(value)) return {};
    return isPlainObject(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Numbers are accepted as text; anything else becomes empty, which lets the `||` fallbacks above
 * apply.
 */
const text = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';

/**
 * Trims before it removes duplicates and keeps the first order: `[' gpio', 'spi', 'gpio']` gives
 * `['gpio', 'spi']`.
 */
function texts(values: unknown): string[] {
  return Array.isArray(values) ? [...new Set(values.map(text).filter(Boolean))] : [];
}
