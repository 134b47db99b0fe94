import { type Finds, type FolderFacts, ON_HOST } from '../folderFacts';
import { PAGE_FILES } from '../subprojects';

/** A small desktop tool that is started by its main script and is no package. */
export function findElectronTool({ name, slug, has }: FolderFacts): Finds {
  if (has('package.json') || !has('electron-main.mjs') || !PAGE_FILES.some(has)) return { targets: [] };
  return {
    targets: [
      {
        ...ON_HOST,
        id: slug,
        name,
        project_type: 'desktop-app',
        lang: 'ts-react-electron',
        mode: 'gui',
        build_cmd: has('tsconfig.json')
          ? 'npx tsc --noEmit -p tsconfig.json'
          : 'node --check electron-main.mjs',
        run_cmd: 'npx electron electron-main.mjs',
        host_artifact: 'electron-main.mjs',
      },
    ],
  };
}
