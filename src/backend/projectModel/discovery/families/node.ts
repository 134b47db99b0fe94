/*
 * Proposes the targets of a folder with a `package.json`, which run on the host in every case. The
 * package is read once, then the kinds are tried in a fixed order: Electron, backend, command-line
 * programs, and a page for what is left. The first that fits decides, so moving a check changes
 * what mixed packages become.
 */
import { type NodePackage, readNodePackage } from '../../buildFiles/nodePackage';
import { nodePageBuild, nodeServiceBuild } from '../../buildFiles/nodeService';
import { targetSlug } from '../../manifest/targetIds';
import type { TargetRecord } from '../../manifest/targetRecord';
import { type Finds, type FolderFacts, ON_HOST } from '../folderFacts';

export function findNodeTargets(facts: FolderFacts): Finds {
  // A Tauri folder is left to the Cargo family, which proposes the window program; otherwise it
  // would be listed twice.
  if (!facts.has('package.json') || facts.hasTauri) return { targets: [] };
  const content = readNodePackage(facts.folder);
  if (isOnlyWorkspace(content)) return { targets: [] };

  const { uses } = content;
  const id = content.name ? targetSlug(content.name) : facts.slug;
  // `undefined` lets the Electron and command-line targets fall back to their own default command
  // through `??`.
  const buildScript = content.scripts.has('build') ? 'npm run build' : undefined;
  // Use of a page library outweighs all signs of a backend, even a folder name such as `api`.
  const isBackend = !uses.page && (uses.server || facts.has('src/server.mjs') || facts.isHostService);
  if (uses.electron) return { targets: [electronProgram(id, content, buildScript, facts)] };
  if (isBackend) return { targets: [service(id, content, facts)] };
  if (content.programs.length > 0 && !uses.page) {
    return {
      targets: content.programs.map((program) => commandLineProgram(program, id, buildScript, facts)),
    };
  }
  // The libraries of a workspace are no programs; what stands alone is taken for one.
  const isLibrary = content.isLibrary && !uses.page && facts.relCwd !== '.';
  // A library in `packages/ui` gives nothing, while the same package at `.` becomes a page.
  return { targets: isLibrary ? [] : [page(id, content, facts)] };
}

/**
 * A single entry point, a `start` or `build` script, or one dependency is enough to make a
 * workspace root count as a program.
 */
function isOnlyWorkspace({ isWorkspace, main, programs, scripts, dependencies }: NodePackage): boolean {
  const isProgram = main !== '' || programs.length > 0 || scripts.has('start') || scripts.has('build');
  return isWorkspace && !isProgram && dependencies.size === 0;
}

function electronProgram(
  id: string,
  { main }: NodePackage,
  buildScript: string | undefined,
  { has }: FolderFacts,
): TargetRecord {
  // `main` is an empty string when unset, hence `||` and not `??` for the artifact.
  return {
    ...ON_HOST,
    id,
    name: id,
    project_type: 'desktop-app',
    lang: 'ts-react-electron',
    mode: 'gui',
    build_cmd: buildScript ?? 'npx electron-vite build',
    host_artifact: has('scripts/verify-electron.mjs')
      ? 'target/electron-desktop-bundle.json'
      : main || 'out/main/index.js',
  };
}

function service(id: string, content: NodePackage, { folder, system }: FolderFacts): TargetRecord {
  return {
    ...ON_HOST,
    id,
    name: id,
    project_type: 'backend-service',
    lang: 'ts-node-api',
    mode: 'service',
    ...nodeServiceBuild(folder, content, system),
  };
}

function commandLineProgram(
  [program, path]: [string, string],
  packageId: string,
  buildScript: string | undefined,
  { system }: FolderFacts,
): TargetRecord {
  // A program without a name of its own takes the id of the package.
  const id = program ? targetSlug(program) : packageId;
  // `./dist/cli.js` becomes `dist/cli.js`. An empty path stays empty and leaves `run_cmd` empty
  // too.
  const file = path.replace(/^\.\//, '');
  return {
    ...ON_HOST,
    id,
    name: id,
    project_type: 'desktop-app',
    lang: 'ts-node-cli',
    mode: 'oneshot',
    build_cmd: buildScript ?? 'npm run --if-present build',
    run_cmd: file && `node ${system.word(file)}`,
    host_artifact: file,
  };
}

function page(id: string, content: NodePackage, { folder, system }: FolderFacts): TargetRecord {
  return {
    ...ON_HOST,
    id,
    name: id,
    project_type: 'desktop-app',
    lang: 'ts-react-web',
    mode: 'gui',
    ...nodePageBuild(folder, content, system),
  };
}
