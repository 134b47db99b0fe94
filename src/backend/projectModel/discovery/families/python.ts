/*
 * Proposes at most one host target for a Python folder, a service or a window program, whose build
 * and run commands start from the same entry file.
 */
import { isPythonServer, pythonBuild, pythonEntry, pythonRun, pythonText } from '../../buildFiles/python';
import { type Finds, type FolderFacts, ON_HOST } from '../folderFacts';

export function findPythonTarget(facts: FolderFacts): Finds {
  const { folder, slug, has, system } = facts;
  const sources = facts.sources('.py');
  const isPython = ['pyproject.toml', 'requirements.txt'].some(has) && sources.length > 0;
  // Another manifest in the folder takes precedence, and its family proposes the target.
  if (!isPython || ['package.json', 'Cargo.toml', 'go.mod'].some(has)) return { targets: [] };

  // A host service's folder name settles it without reading any source; otherwise the first four
  // are searched.
  const isApi = facts.isHostService || isPythonServer(pythonText(folder, sources.slice(0, 4)));
  const entry = pythonEntry(folder, sources);
  return {
    targets: [
      {
        ...ON_HOST,
        id: slug,
        name: slug,
        ...(isApi
          ? { project_type: 'backend-service', lang: 'python-api', mode: 'service' }
          : { project_type: 'desktop-app', lang: 'python-desktop', mode: 'gui' }),
        ...pythonBuild(folder, entry, slug, system),
        run_cmd: pythonRun(folder, entry, system),
      },
    ],
  };
}
