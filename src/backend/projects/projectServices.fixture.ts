import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import { Turns } from '../../shared/turns';
import { absentBoard } from '../absentParts';
import { createCatalogs } from '../catalog/catalogs';
import { bundledLibrary } from '../catalog/documents/bundledLibrary';
import { createResources } from '../catalog/resources';
import { setRepoRoot } from '../context';
import { debugRuntime } from '../debug/debugRuntime';
import { createInjectionModel } from '../model/injectionModel';
import { createInspectionModel } from '../model/inspectionModel';
import { projectRules } from '../model/rules/projectRules';
import { BoardWatch } from './boardSummary';
import type { InjectOptions, ProjectInspection } from './neighbours';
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
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'projects-')));
  mkdirSync(join(folder, 'root'));
  setRepoRoot(join(folder, 'root'));
  const injections: ProjectsWorld['injections'] = [];

  const catalogs = {
    ...createCatalogs(bundledLibrary),
    hardwareProfiles: () => [{ id: REFERENCE_BOARD_PROFILE, headless: true }, { id: DESKTOP_PROFILE_ID }],
    profilePeripherals: () => ['leds'],
  };
  const rules = projectRules;
  const model = {
    ...createInspectionModel(catalogs),
    ...createInjectionModel(catalogs),
    inject: async (target: string, options: InjectOptions) => {
      mkdirSync(join(target, '.agents'), { recursive: true });
      if (target.includes('unwritable')) throw new Error('EACCES: permission denied');
      injections.push({ folder: target, options });
      return { ok: true as const, target_dir: target, injected_files: [] };
    },
    inspect: async () => ({ ...INSPECTION }),
  };
  const payload = new ProjectsPayload(catalogs, model, rules, new BoardWatch(absentBoard));
  const services: OperationServices = {
    catalogs,
    model,
    rules,
    payload,
    debug: debugRuntime,
    board: absentBoard,
    resources: createResources(bundledLibrary),
    folders: new Turns(),
    boards: new Turns(),
  };
  return {
    folder,
    services,
    operations: new ProjectOperations(services),
    injections,
    remove: () => rmSync(folder, { recursive: true, force: true }),
  };
}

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
};
