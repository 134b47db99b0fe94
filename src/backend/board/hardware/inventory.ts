/*
 * Tells what is installed on the board and how each deployed application stands beside the builds
 * on this computer. board_inventory asks the agent, or falls back on the board's registry where
 * there is no agent, and brings the answer into a fixed form. compareWithHost then changes the
 * application records in place, adding their source folders and a sync state found by file name
 * and SHA-256. File digests and the last folders read are remembered between calls, so repeated
 * polls cost less.
 */
import { basename, join, posix } from 'node:path';
import { sha256_file } from '../../../node/digest';
import { diskAnswers } from '../../../node/diskAnswers';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { RUST_TARGET } from '../../../shared/projects/defaults';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { rememberPerFile } from '../../paths/fileMemory';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { answerRefusals } from '../../refusal';
import { computerId } from '../apps/projectIdentity';
import { _load_target_registry, entriesOf, READ_REGISTRY } from '../apps/registry';
import { listIn, parseJson, recordIn } from '../jsonMembers';
import { findBoard, notConnected, usingBoard } from '../link/boardOperation';
import { TARGET_BOARD_AGENT_BIN } from '../link/boardPaths';
import { runOnBoard } from '../link/boardShell';
import { askAgent, hasAnswered, isMissing, sampleFolder } from './agent';
import { either, flag, list, number, orNull, record, text } from './toldMembers';
import { applicationsWithoutAgent } from './withoutAgent';

/** What the agent prints, of which these members are read here. */
export interface BoardInventory {
  ok?: JsonValue;
  connected: boolean;
  ssh_target?: string;
  summary?: JsonValue;
  categories?: JsonValue;
  error?: UiText;
}

interface HostArtifact {
  host_sha256: string;
  host_path: string;
  project_id: string;
  project_name: string;
  lang: string;
}

/**
 * Shared by services, managed applications and unmanaged programs, so that running and pid have
 * one form in all three.
 */
const PROCESS = { running: flag, pid: orNull(number) };
const SERVICES = list(['unit'], { ...PROCESS, unit: text, port: orNull(number) });
/**
 * Applied to the agent's answer as part of inventoryForm, and by itself to the list made without
 * the agent, so both give records of the same form.
 */
const managedAppsForm = list(['id'], {
  ...PROCESS,
  id: text,
  lang: orNull(text),
  systemd_unit: orNull(text),
  target_bin_path: text,
  live_sha256: orNull(text),
  size_bytes: number,
  sync_state: text,
  rollback_available: flag,
});
const inventoryForm = record({
  error: text,
  summary: record({ opkg_package_count: number, opkg_factory_file_count: number }),
  categories: record({
    managed_apps: managedAppsForm,
    unmanaged_external: list(['name', 'path'], { ...PROCESS, name: text, path: text, size_bytes: number }),
    system_patches: list(['path'], { component: text, path: text }),
    bsp_native: either(SERVICES, record({ active_services: SERVICES })),
  }),
});

/**
 * Paths below a project's target folder. Their order counts: when several builds share a file name
 * and none has the live digest, the last one listed is taken.
 */
const BUILD_OUTPUTS = [
  ...['am64x-device-service', 'ipc-board-agent', 'am64x-app'].map((name) => `${RUST_TARGET}/release/${name}`),
  'am64x-app',
];

/** Where there is no agent, the board's registry stands in the place of its answer. */
const ASK = `${TARGET_BOARD_AGENT_BIN} inventory --json; rc=$?; [ $rc != 127 ] || { ${READ_REGISTRY}; }; exit $rc`;

/** What is installed on the board, each deployed application beside its newest build on this computer. */
export async function board_inventory(): Promise<BoardInventory> {
  const board = await findBoard();
  if (!board.connected) return { ...notConnected(board), connected: false };
  const { ssh_target } = board;
  const failure = (error: UiText) => ({ ok: false, connected: true, ssh_target, error });
  // Without an agent the command prints the registry but still exits with 127, so askAgent tries
  // to install the agent. If that fails, the first output is kept and the registry can be read
  // from it below.
  const run = await usingBoard(board, () => askAgent(() => runOnBoard(ssh_target, ASK, { timeout: 10 })));
  if (!hasAnswered(run)) {
    const failed = failure(run.stderr || uiText('Failed running ipc-board-agent inventory'));
    // Just the exit code 127 means that stdout holds the registry. After another failure it is
    // whatever the agent printed.
    if (!isMissing(run)) return failed;
    const managed_apps = managedAppsForm(await applicationsWithoutAgent(ssh_target, run.stdout));
    if (!managed_apps) return failed;
    await compareWithHost(ssh_target, managed_apps);
    // The answer stays a failure with its error, and carries the applications beside it.
    return { ...failed, categories: { managed_apps } };
  }
  // The default reason serves JSON that was parsed without a fault but that inventoryForm does not
  // accept.
  const { value, fault: reason = 'not an object' } = parseJson(run.stdout);
  const inventory = inventoryForm(value);
  if (!inventory) return failure(uiText('Invalid inventory JSON: {reason}', { reason }));
  // This relies on managedApps handing out the inventory's own records: what is added to them
  // shows in the answer below.
  await compareWithHost(ssh_target, managedApps(inventory));
  return { ...inventory, connected: true, ssh_target };
}

/** Tells the applications from which folders they have come, and how they stand beside their newest builds. */
async function compareWithHost(ssh_target: string, apps: JsonObject[]): Promise<void> {
  const [artifacts, folders] = await Promise.all([hostArtifacts(), projectFolders(ssh_target, apps)]);
  for (const app of apps) {
    const project_folders = folders.get(nameOf(app));
    if (project_folders) Object.assign(app, { project_folders });
    const name = posix.basename(trimmed(app.target_bin_path));
    // A target of /usr/local/bin/am64x-app meets each build whose file is called am64x-app,
    // whichever project it comes from.
    const namesakes = artifacts.filter(({ host_path }) => basename(host_path) === name);
    // Several projects build a file of this name. That one lies on the board whose digest does.
    const own = namesakes.find(({ host_sha256 }) => host_sha256 === app.live_sha256) ?? namesakes.at(-1);
    // Without a build of that name, the application keeps the sync state it came with.
    if (own) Object.assign(app, compare(app, own));
  }
}

export function managedApps({ categories }: Pick<BoardInventory, 'categories'>): JsonObject[] {
  return listIn(recordIn(categories).managed_apps).filter(isJsonObject);
}

/**
 * The key that joins the board's applications with the registry's entries, such as "a /usr/bin/a"
 * for the id a. Both sides must build it here, or the folders are not found.
 */
const nameOf = ({ id, target_bin_path }: JsonObject) => `${id} ${target_bin_path}`;

/**
 * Holds one answer, for one board and one set of applications. Asking about another board replaces
 * it.
 */
let lastFolders = { of: '', folders: new Map<string, string[]>() };

/** The folders of this computer from which applications were deployed. Polls read the registry again only after a change. */
async function projectFolders(host: string, apps: JsonObject[]): Promise<Map<string, string[]>> {
  // The live digests are part of the key, so a deploy that changes a program's bytes leads to a
  // new read of the registry.
  const of = JSON.stringify([host, apps.map((app) => [nameOf(app), app.live_sha256])]);
  if (of === lastFolders.of) return lastFolders.folders;
  const registry = await answerRefusals(() => _load_target_registry(host));
  // A refused read is not remembered, so the next poll tries again.
  if (!('applications' in registry)) return new Map();
  const here = computerId();
  // The folders of an entry from another computer are paths on that computer's disk, so such
  // entries are left out.
  const own = entriesOf(registry).filter(({ project_computer }) => project_computer === here);
  lastFolders = { of, folders: new Map(own.map((entry) => [nameOf(entry), foldersOf(entry)])) };
  return lastFolders.folders;
}

const foldersOf = ({ project_path, project_home }: JsonObject) => [project_path, project_home].map(trimmed);

function compare(app: JsonObject, { host_sha256, host_path }: HostArtifact) {
  // With equal digests the state is in_sync, with different ones outdated, but neither counts
  // unless the program is known to exist on the board: then it is missing.
  const ofPresent = app.live_sha256 === host_sha256 ? 'in_sync' : 'outdated';
  return {
    latest_host_sha256: host_sha256,
    host_artifact_path: host_path,
    sync_state: app.exists_on_board === true ? ofPresent : 'missing',
  };
}

/** The programs for the board that the projects have built, by the names of their files; of two with one name, the later. */
export async function _discover_host_project_artifacts(): Promise<Record<string, HostArtifact>> {
  // Of entries with the same key, Object.fromEntries keeps the last, so the order of hostArtifacts
  // decides.
  return Object.fromEntries((await hostArtifacts()).map((build) => [basename(build.host_path), build]));
}

// A build that is under way may have taken the file away.
const digestOf = rememberPerFile((path) => sha256_file(path).catch(() => undefined));

/**
 * The sample comes after the projects, so its build goes before theirs of the same name where no
 * digest decides. Without a readable state file, the sample is the one project left.
 */
async function hostArtifacts(): Promise<HostArtifact[]> {
  const sample = { id: 'dual-ui', name: 'AM64x Dual-UI Sample', lang: 'rust', path: sampleFolder() };
  const projects = [
    ...listIn(readJsonRecord(backendState.STUDIO_STATE_FILE)?.projects).map(recordIn),
    sample,
  ];
  const artifacts: HostArtifact[] = [];
  for (const project of projects) {
    // buildsOf tests its paths synchronously, so a folder whose disk does not answer has to be
    // passed over before that.
    if (!(await diskAnswers(trimmed(project.path)))) continue;
    for (const build of buildsOf(project)) {
      const host_sha256 = await digestOf(build.host_path);
      // A file that could not be read has no digest and is left out, as there is nothing to
      // compare it by.
      if (host_sha256) artifacts.push({ host_sha256, ...build });
    }
  }
  return artifacts;
}

function buildsOf({ id, name, lang, path }: JsonObject): Omit<HostArtifact, 'host_sha256'>[] {
  // join throws on a value that is not a string, and an empty path would lead to a target folder
  // below the current directory.
  if (typeof path !== 'string' || !path) return [];
  return BUILD_OUTPUTS.map((output) => join(path, 'target', output))
    .filter(isFile)
    .map((host_path) => ({
      host_path,
      project_id: trimmed(id) || basename(path),
      project_name: trimmed(name) || basename(path),
      lang: trimmed(lang) || 'rust',
    }));
}
