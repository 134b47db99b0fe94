/*
 * Defines the stored state of the studio, builds its defaults, and repairs what was read from the
 * store. Repair works from the outside in: settings are merged over fresh defaults, entries that
 * are no records and the former sample are filtered out, and the remaining projects are completed
 * in place. Members of the file that are not known here pass through untouched.
 */
import { join, resolve } from 'node:path';
import {
  DEFAULT_DOWNLOAD_SERVER_URL,
  DESKTOP_PROFILE_ID,
  REFERENCE_BOARD_PROFILE,
} from '../../shared/projects/defaults';
import type { StudioProject, StudioSettings } from '../../shared/projects/records';
import { DEFAULT_MDNS_HOST } from '../../shared/settings/defaults';
import { isPlainObject } from '../../shared/settings/plainObjects';
import { CURRENT_SKILL_VERSION } from '../catalog/builtin/skillsAndTools';
import { backendState } from '../context';

/** The content of the project store. Members of other versions are carried along. */
export interface StudioState {
  settings: StudioSettings;
  installed_profiles: string[];
  /** The newest first. */
  projects: StudioProject[];
}

/**
 * Two rules depend on this id: the sample in the application's own folder is removed, while a
 * project with the same id elsewhere stays and gets its own defaults.
 */
const FORMER_SAMPLE_ID = 'am64x-dual-ui-service';

/**
 * Builds new objects on each call and copies the profile list, so a caller may change its state
 * without altering the defaults.
 */
export function _default_studio_state(): StudioState {
  return { settings: defaultSettings(), installed_profiles: [...DEFAULT_PROFILES], projects: [] };
}

const DEFAULT_PROFILES = [REFERENCE_BOARD_PROFILE, DESKTOP_PROFILE_ID];

/**
 * These values also serve as the type table for repairing stored settings: a new entry here
 * decides which type is accepted under its name.
 */
function defaultSettings(): StudioSettings {
  return {
    default_projects_dir: resolve(backendState.DEFAULT_PROJECTS_DIR),
    default_lang: 'rust',
    target_host: DEFAULT_MDNS_HOST,
    ssh_user: 'root',
    ide_command: 'agy',
    auto_sync_skill: true,
    download_server_url: DEFAULT_DOWNLOAD_SERVER_URL,
  };
}

/**
 * Completes what earlier versions, or people, left out of the file. Answers whether a record was removed that
 * must not come back.
 */
export function repairStudioState(file: Record<string, unknown>): {
  state: StudioState;
  /**
   * True only when the former sample was dropped. Filled-in defaults and discarded entries that
   * are no records do not set it.
   */
  mustBeSaved: boolean;
} {
  const settings = repairSettings(file.settings);
  const stored = Array.isArray(file.projects) ? file.projects.filter(isProjectRecord) : [];
  const projects = stored.filter((project) => !isFormerSample(project));
  for (const project of projects) repairProject(project);
  // The file is spread first, so that the repaired members replace their raw counterparts.
  const state = {
    ...file,
    settings,
    installed_profiles: isTextList(file.installed_profiles) ? file.installed_profiles : [...DEFAULT_PROFILES],
    projects,
  };
  return { state, mustBeSaved: projects.length < stored.length };
}

/** A setting that is missing, or that somebody mistyped, is the default one. */
function repairSettings(stored: unknown): StudioSettings {
  const defaults = defaultSettings();
  const types = new Map(Object.entries(defaults).map(([name, value]) => [name, typeof value]));
  // A stored value survives if its type equals the default's: "yes" for auto_sync_skill is a
  // string, not a boolean, and falls back to true. A name without a default is compared with its
  // own type and therefore kept.
  const fitting = Object.entries(isPlainObject(stored) ? stored : {}).filter(
    ([name, value]) => (types.get(name) ?? typeof value) === typeof value,
  );
  const settings = { ...defaults, ...Object.fromEntries(fitting) };
  // An empty string passes the type check above, so a blank address needs this extra step.
  settings.download_server_url ||= DEFAULT_DOWNLOAD_SERVER_URL;
  return settings;
}

function repairProject(project: StudioProject): void {
  // Must come first: the assignments below fill only missing or empty members, so a number stored
  // as a name would otherwise stay.
  dropWrongTypes(project);
  project.id ??= '';
  project.name ??= '';
  project.path ??= '';
  project.target_profile ||= REFERENCE_BOARD_PROFILE;
  if (project.modules?.includes('gui')) project.modules = project.modules.filter((name) => name !== 'gui');
  project.requires_display ??= false;
  // An empty list is truthy and stays empty; the defaults apply only when the list is missing or
  // was dropped as mistyped.
  project.peripherals ||= project.id === FORMER_SAMPLE_ID ? ['leds', 'i2c', 'remoteproc'] : ['leds'];
  project.skill_version ||= CURRENT_SKILL_VERSION;
  if (project.id === FORMER_SAMPLE_ID) {
    project.latest_run_record ||= 'docs/runs/2026-10-30-am64x-dual-ui.md';
  }
}

const TEXTS: readonly (keyof StudioProject)[] = [
  'id',
  'name',
  'path',
  'project_type',
  'lang',
  'abi',
  'exec_mode',
  'build_system',
  'template',
  'target_profile',
  'skill_version',
  'latest_run_record',
  'description',
  'created_at',
];
const LISTS = ['modules', 'peripherals'] as const;

/** One record that somebody mistyped must not keep all the others from being shown. */
function dropWrongTypes(project: StudioProject): void {
  // A null is removed here too, since its type is not string; the caller then fills in those
  // members that have a default.
  for (const name of TEXTS) if (typeof project[name] !== 'string') Reflect.deleteProperty(project, name);
  for (const name of LISTS) if (!isTextList(project[name])) delete project[name];
  if (!isPlainObject(project.stack_config)) delete project.stack_config;
}

/** Earlier versions listed a sample of the application's own sources among the user's projects. */
function isFormerSample({ id, builtin, path }: StudioProject): boolean {
  // This runs before wrong types are dropped, so the path must be checked here: resolve throws on
  // anything but a string.
  if (id !== FORMER_SAMPLE_ID || builtin !== true || typeof path !== 'string') return false;
  return resolve(path) === join(backendState.ROOT, 'examples', 'dual-ui');
}

/**
 * Checks just the outer shape. The members are still unverified until the project has been
 * repaired.
 */
const isProjectRecord = (value: unknown): value is StudioProject => isPlainObject(value);
const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((item) => typeof item === 'string');
