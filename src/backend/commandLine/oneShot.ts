/*
 * Maps the one-shot options to service calls and runs at most one of them. The command table is
 * walked from top to bottom, and the first option with a folder decides; its command gets the
 * folder, all options and the services. The result is printed as JSON and its ok member becomes
 * the answer, while undefined tells the caller that no command was named.
 */
import { basename, resolve } from 'node:path';
import type { DeployAnswer, DiagnosisAnswer } from '../../shared/answers/desktop';
import { DESKTOP_PROFILE_ID } from '../../shared/projects/defaults';
import type { JsonObject } from '../../shared/settings/records';
import type { DebugRuntime } from '../host/debugRuntime';
import { expandHome } from '../paths/expandHome';
import type { ProjectModel } from '../projectModel/projectModel';
import type { ProjectOperations } from '../projects/projectOperations';
import type { SetupOptions } from './options';

/** What the one-shot commands call. */
export interface OneShotServices {
  operations: ProjectOperations;
  model: ProjectModel;
  programs: {
    deploy(request: JsonObject): Promise<DeployAnswer>;
    diagnose(request: JsonObject): Promise<DiagnosisAnswer>;
  };
  debug: Pick<DebugRuntime, 'readContext' | 'clean'>;
}

/**
 * Commands may answer with any object, which is why ok is looked for at run time.
 */
type Command = (folder: string, options: SetupOptions, services: OneShotServices) => Promise<object>;

/** The commands on one project folder, in the order in which they are looked for. */
const COMMANDS: [option: keyof SetupOptions, command: Command][] = [
  ['createDesktop', createDesktopProject],
  ['deploy', (folder, _, { programs }) => programs.deploy({ project_dir: folder })],
  [
    'diagnose',
    (folder, { diagArgs }, { programs }) => programs.diagnose({ project_dir: folder, args: diagArgs }),
  ],
  ['debugContext', (folder, _, { debug }) => debug.readContext(folder)],
  ['cleanDebug', (folder, _, { debug }) => debug.clean(folder, { reason: 'cli_clean' })],
  [
    'inspect',
    (folder, { skipDocs, skipSkill }, { model }) =>
      model.inspect(folder, { skip_docs: skipDocs, skip_skill: skipSkill }),
  ],
  [
    'importExisting',
    (folder, { skipDocs, skipSkill }, { operations }) =>
      operations.run('add_studio_project', {
        mode: 'import',
        path: resolve(expandHome(folder)),
        skip_docs: skipDocs,
        skip_skill: skipSkill,
      }),
  ],
];

/** Runs the one-shot command that the options name, if any, prints its result and answers whether it succeeded. */
export async function runOneShot(
  options: SetupOptions,
  services: OneShotServices,
): Promise<boolean | undefined> {
  // The table's order decides, not that of the arguments: "--inspect a --deploy b" only deploys b.
  for (const [option, command] of COMMANDS) {
    const folder = options[option];
    // Skips options that are absent as well as empty ones such as "--deploy=".
    if (typeof folder !== 'string' || folder === '') continue;
    const result = await command(folder, options, services);
    // A new desktop project is printed as the created record alone. If there is none, the whole
    // result is printed, so the reason for a failure is not lost.
    console.log(
      JSON.stringify(option === 'createDesktop' && 'created' in result ? result.created : result, null, 2),
    );
    // Taken from the whole result, even if only a part was printed. A result without ok counts as
    // failed.
    return 'ok' in result && result.ok === true;
  }
  return undefined;
}

/**
 * Creates the project with a fixed type, profile and template. Skills are skipped whatever the
 * options say.
 */
function createDesktopProject(folder: string, options: SetupOptions, { operations }: OneShotServices) {
  // The name is taken from the resolved path, because "." would otherwise name the project ".". In
  // /work, "panel" gives the path /work/panel and the name "panel".
  const path = resolve(expandHome(folder));
  return operations.run('add_studio_project', {
    mode: 'new',
    name: options.name || basename(path),
    path,
    project_type: 'desktop-app',
    target_profile: DESKTOP_PROFILE_ID,
    template: 'desktop-native-app',
    lang: options.lang,
    abi: 'host-native',
    skip_docs: options.skipDocs,
    skip_skill: true,
  });
}
