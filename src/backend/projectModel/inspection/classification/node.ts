/*
 * Sorts a Node package into an Electron app, a service, a command line tool or a web page, and
 * describes it as one target. The package file is read once; its contents, the user's wishes and a
 * few telltale files then decide the kind. The kind supplies the build command and artifact, which
 * go to the target, while its other members go to the classification itself. A workspace root
 * without a program is still described, but marked as a placeholder.
 */
import type { InspectionBranch } from '../../../../shared/projects/inspection';
import { type NodePackage, readNodePackage } from '../../buildFiles/nodePackage';
import { nodePageBuild, nodeServiceBuild } from '../../buildFiles/nodeService';
import { targetSlug } from '../../manifest/targetIds';
import { type Classification, type Findings, placedPlainly } from './classification';

/**
 * Joins members of two levels: `build_cmd` and `host_artifact` belong to the target, `lang` to
 * both, and the rest to the classification.
 */
interface NodeKind {
  branch: InspectionBranch;
  lang: string;
  build_system: string;
  build_cmd: string;
  host_artifact: string;
  peripherals: string[];
}

export function classifyNode(findings: Findings): Classification {
  const { folder, slug, side } = findings;
  const content = readNodePackage(folder);
  // The rest in `kind` is spread into the classification, so a member added to NodeKind ends up
  // there unless it is taken out here.
  const { lang, build_cmd, host_artifact, ...kind } = kindOf(content, findings);
  // An empty package name falls back to the slug for the id, and is reported as no name at all.
  const id = content.name ? targetSlug(content.name) : slug;
  return {
    ...kind,
    lang,
    project_kind: 'executable',
    name: content.name || undefined,
    isPlaceholder: isOnlyWorkspace(content, findings),
    targets: [
      {
        ...placedPlainly(side, id),
        id,
        name: id,
        lang,
        mode: lang === 'ts-node-api' ? 'service' : side.mode,
        build_cmd,
        host_artifact,
      },
    ],
  };
}

/**
 * The order of the tests decides for packages that fit several kinds. Electron comes first and
 * wins even over a wish for a service; the web page is the last resort for whatever fits nothing
 * else.
 */
function kindOf(content: NodePackage, { folder, system, wishes, has }: Findings): NodeKind {
  const { uses, main, programs, scripts } = content;
  // The package's own build script always goes before the usual command.
  const buildOr = (usual: string) => (scripts.has('build') ? 'npm run build' : usual);
  if (uses.electron) {
    return {
      branch: '2E_TS_REACT_ELECTRON',
      lang: 'ts-react-electron',
      build_system: 'npm-electron',
      build_cmd: buildOr('npx electron-vite build'),
      host_artifact: has('scripts/verify-electron.mjs')
        ? 'target/electron-desktop-bundle.json'
        : main || 'out/main/index.js',
      peripherals: ['display', 'network', 'filesystem'],
    };
  }
  // The wish alone is enough, even for a package with a page. Without it, a page rules out a
  // service, so a web project that also uses a server library remains a page.
  if (wishes.project_type === 'backend-service' || (!uses.page && (uses.server || has('src/server.mjs')))) {
    return {
      branch: '2E_BACKEND_NODE_API',
      lang: 'ts-node-api',
      build_system: 'node-api',
      ...nodeServiceBuild(folder, content, system),
      peripherals: ['network', 'filesystem'],
    };
  }
  const [program] = programs;
  // Only the first listed program becomes the artifact. As the usual command is used only when
  // there is no build script, `--if-present` makes it succeed without doing anything.
  if (program && !uses.page) {
    return {
      branch: '2E_TS_NODE_CLI',
      lang: 'ts-node-cli',
      build_system: 'node-cli',
      build_cmd: buildOr('npm run --if-present build'),
      host_artifact: program[1],
      peripherals: ['filesystem'],
    };
  }
  return {
    branch: '2E_TS_REACT_WEB',
    lang: 'ts-react-web',
    build_system: 'npm-vite-react',
    ...nodePageBuild(folder, content, system),
    peripherals: ['display', 'network', 'filesystem'],
  };
}

/** The root of a workspace holds the tools for its packages, and no program. */
function isOnlyWorkspace({ isWorkspace, main, programs, uses }: NodePackage, { has }: Findings): boolean {
  // A single sign of a program is enough to keep a workspace root from being a placeholder, for
  // instance a `main` entry.
  const isProgram = main !== '' || programs.length > 0 || uses.electron || uses.page || uses.server;
  return !isProgram && (isWorkspace || has('pnpm-workspace.yaml'));
}
