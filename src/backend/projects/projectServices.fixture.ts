/*
 * Builds a temporary world for tests of the project operations. The catalogs, the payload and the
 * operations are the real ones, while the board is absent and the project model's `inject` and
 * `inspect` are replaced. All parts share one catalogs object and one fresh folder, which also
 * becomes the repository root. A test runs operations, looks at `injections` and at the files, and
 * calls `remove` at the end.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import type { ProjectInspection } from '../../shared/projects/inspection';
import { Turns } from '../../shared/turns';
import { absentBoard } from '../board/link/connectedBoard.fixture';
import { createCatalogs } from '../catalog/catalogs';
import { bundledLibrary } from '../catalog/documents/bundledLibrary.fixture';
import { createResources } from '../catalog/resources';
import { setRepoRoot } from '../context';
import { debugRuntime } from '../host/debugRuntime';
import type { InjectionResult } from '../projectModel/injection/injectIntoProject';
import type { InjectOptions } from '../projectModel/injection/options';
import { createProjectModel } from '../projectModel/projectModel';
import { BoardWatch } from './boardSummary';
import { type OperationServices, ProjectOperations } from './projectOperations';
import { ProjectsPayload } from './projectsPayload';

export interface ProjectsWorld {
  /** A folder of its own; the resources root is "root" in it. */
  folder: string;
  services: OperationServices;
  operations: ProjectOperations;
  /** What the project model was asked to do to folders. */
  injections: { folder: string; options: InjectOptions }[];
  remove(): void;
}

/** The operations on projects over a project model that only makes the folder and remembers. */
export function createProjectsWorld(): ProjectsWorld {
  // The real path is taken because a temporary folder may lie behind a link, as on macOS; paths
  // compared as text would differ otherwise.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'projects-')));
  mkdirSync(join(folder, 'root'));
  // The root is module state in the context and not a part of the world. It must be set before the
  // store's path is used, and two worlds at once would share the later root.
  setRepoRoot(join(folder, 'root'));
  const injections: ProjectsWorld['injections'] = [];

  const catalogs = {
    ...createCatalogs(bundledLibrary),
    // Stands after the spread so that it wins over the real catalog. The reference board is
    // headless, the desktop profile leaves that open.
    hardwareProfiles: () => [{ id: REFERENCE_BOARD_PROFILE, headless: true }, { id: DESKTOP_PROFILE_ID }],
    profilePeripherals: () => ['leds'],
  };
  const model = {
    ...createProjectModel(catalogs),
    // Leaves a trace on the disk first, then fails or records. A target such as `unwritable/app`
    // thus gets its `.agents` folder but no entry in `injections`, like work that broke off
    // halfway.
    inject: async (target: string, options: InjectOptions) => {
      mkdirSync(join(target, '.agents'), { recursive: true });
      if (target.includes('unwritable')) throw new Error('EACCES: permission denied');
      injections.push({ folder: target, options });
      return { ...INJECTION, target_dir: target };
    },
    // The copy is shallow: an answer has its own top-level fields, but its lists are shared with
    // `INSPECTION`.
    inspect: async () => ({ ...INSPECTION }),
  };
  const payload = new ProjectsPayload(catalogs, new BoardWatch(absentBoard));
  const services: OperationServices = {
    catalogs,
    model,
    payload,
    host: { endProject: debugRuntime.endProgram },
    debug: debugRuntime,
    // Resolves at once, so a build in a test waits for nothing here.
    makeRoomForBuild: async () => {},
    board: absentBoard,
    resources: createResources(bundledLibrary),
    folders: new Turns(),
  };
  return {
    folder,
    services,
    operations: new ProjectOperations(services),
    injections,
    // With `force`, a folder that is already gone is no error.
    remove: () => rmSync(folder, { recursive: true, force: true }),
  };
}

/**
 * May stand below its use, because it is read when `inspect` is called, after the module has
 * loaded.
 */
const INSPECTION: ProjectInspection = {
  ok: true,
  suggested_name: 'Found',
  project_type: 'arm-embedded-app',
  lang: 'go',
  is_desktop: false,
  build_system: 'go-mod',
  recommended_abi: 'musl',
  recommended_exec_mode: 'service',
  requires_display: false,
  detected_peripherals: ['can'],
  discovered_targets: [],
  discovered_binaries: [],
  branch: '2B_GO_ROOT',
  path: '',
  already_registered: false,
  existing_project_id: null,
  modules: [],
  recommended_profile: REFERENCE_BOARD_PROFILE,
  project_kind: 'executable',
  allowed_exec_modes: ['service'],
  uses_cgo: false,
  makefile_hardcodes_compiler: false,
  source_files_count: 1,
  portability_warnings: [],
  planned_file_actions: [],
  skip_docs: false,
  skip_skill: false,
};

const INJECTION: InjectionResult = {
  ok: true,
  is_existing: false,
  is_desktop: false,
  project_type: 'arm-embedded-app',
  language: 'go',
  target_dir: '',
  injected_files: [],
  file_actions: {},
  doc_manifest: null,
  skill_version: '',
  skip_docs: false,
  skip_skill: false,
};
