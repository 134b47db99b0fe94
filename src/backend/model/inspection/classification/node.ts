/*
 * Classifies a folder with a Node package as desktop app, service, command line tool or web page,
 * and describes its single target. kindOf settles the stack with its usual build command and
 * artifact; classifyNode then adds the package's own name and build script. A workspace root gets
 * a target too, marked as a placeholder.
 */
import { type NodePackage, readNodePackage } from '../../buildFiles/nodePackage';
import { targetSlug } from '../../manifest/targetIds';
import { type Classification, type Findings, placedPlainly } from './classification';

interface NodeKind {
  branch: string;
  lang: string;
  build_system: string;
  /** For packages without a build script. */
  usualBuild: string;
  artifact: string;
  peripherals: string[];
}

export function classifyNode(findings: Findings): Classification {
  const { folder, slug, side } = findings;
  const content = readNodePackage(folder);
  // usualBuild and artifact are taken out because they belong to the target; what is left in kind
  // is spread into the classification itself.
  const { lang, usualBuild, artifact, ...kind } = kindOf(content, findings);
  const id = content.name ? targetSlug(content.name) : slug;
  // For a service with this file the package's build script is passed over, so build_cmd stays
  // 'node src/server.mjs --verify', which goes with the artifact that kindOf names.
  const isStarterService = lang === 'ts-node-api' && findings.has('src/server.mjs');
  const buildScript = content.scripts.has('build') && !isStarterService ? 'npm run build' : undefined;
  // In the target, mode stands after the spread and so overrides the side's mode: a service runs
  // as 'service' while its path remains that of a plain program.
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
        build_cmd: buildScript ?? usualBuild,
        host_artifact: artifact,
      },
    ],
  };
}

/**
 * The first match wins, so the order matters: Electron comes before the wish for a backend
 * service.
 */
function kindOf({ uses, main, programs }: NodePackage, { wishes, has }: Findings): NodeKind {
  const isStarterService = has('src/server.mjs');
  if (uses.electron) {
    return {
      branch: '2E_TS_REACT_ELECTRON',
      lang: 'ts-react-electron',
      build_system: 'npm-electron',
      usualBuild: 'npx electron-vite build',
      artifact: has('scripts/verify-electron.mjs')
        ? 'target/electron-desktop-bundle.json'
        : main || 'out/main/index.js',
      peripherals: ['display', 'network', 'filesystem'],
    };
  }
  // The wish makes a service even of a package with a page; without it, a page rules the service
  // out, however much server code lies beside it.
  if (wishes.project_type === 'backend-service' || (!uses.page && (uses.server || isStarterService))) {
    return {
      branch: '2E_BACKEND_NODE_API',
      lang: 'ts-node-api',
      build_system: 'node-api',
      usualBuild: isStarterService ? 'node src/server.mjs --verify' : 'node --check index.js',
      artifact: isStarterService ? 'target/backend-node-api-bundle.json' : main || 'dist/index.js',
      peripherals: ['network', 'filesystem'],
    };
  }
  const [program] = programs;
  if (program && !uses.page) {
    return {
      branch: '2E_TS_NODE_CLI',
      lang: 'ts-node-cli',
      build_system: 'node-cli',
      usualBuild: 'npm run --if-present build',
      artifact: program[1],
      peripherals: ['filesystem'],
    };
  }
  // Whatever matched nothing above ends here, even a package that uses no page.
  return {
    branch: '2E_TS_REACT_WEB',
    lang: 'ts-react-web',
    build_system: 'npm-vite-react',
    usualBuild: 'npx vite build',
    artifact: has('server.mjs') ? 'target/desktop-web-bundle.html' : 'dist/index.html',
    peripherals: ['display', 'network', 'filesystem'],
  };
}

/** The root of a workspace holds the tools for its packages, and no program. */
function isOnlyWorkspace({ isWorkspace, main, programs, uses }: NodePackage, { has }: Findings): boolean {
  const isProgram = main !== '' || programs.length > 0 || uses.electron || uses.page || uses.server;
  return !isProgram && (isWorkspace || has('pnpm-workspace.yaml'));
}
