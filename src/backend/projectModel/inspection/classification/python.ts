/*
 * Decides whether Python code is a service or a desktop program and describes it as one target. A
 * wish for a service settles it; otherwise the text of a few sources does. That choice then sets
 * language, branch and peripherals, and forces the service mode, while the entry file feeds the
 * build and, on the desktop, the run command.
 */
import { join } from 'node:path';
import { isPythonServer, pythonBuild, pythonEntry, pythonRun, pythonText } from '../../buildFiles/python';
import { type Classification, type Findings, placedPlainly } from './classification';

/** Desktop projects of this kind serve their page through one of those. */
const DESKTOP_SIGN = 'python-desktop-bundle.html';

export function classifyPython(findings: Findings): Classification {
  const { folder, slug, side, wishes, python, system, has } = findings;
  const sources = python.map((file) => join(folder, file));
  // Only the first five sources are handed over for the text, while the entry is sought among all
  // of them.
  const text = pythonText(folder, sources.slice(0, 5));
  // Server code alone is no proof of a service, because a desktop project may serve its own page.
  // The name of the bundle in the text tips such a project to the desktop.
  const isApi =
    wishes.project_type === 'backend-service' || (isPythonServer(text) && !text.includes(DESKTOP_SIGN));
  const entry = pythonEntry(folder, sources);
  const lang = isApi ? 'python-api' : 'python-desktop';
  return {
    branch: isApi ? '2F_BACKEND_PYTHON_API' : '2F_PYTHON_DESKTOP',
    lang,
    build_system: isApi ? 'python-api' : 'python',
    project_kind: 'executable',
    looseSources: ['pyproject.toml', 'requirements.txt'].some(has) ? [] : [entry],
    peripherals: [...(isApi ? [] : ['display']), 'network', 'filesystem'],
    targets: [
      {
        ...placedPlainly(side, slug),
        id: slug,
        name: slug,
        lang,
        mode: isApi ? 'service' : side.mode,
        ...pythonBuild(folder, entry, slug, system),
        // The copy in the build folder would not find the modules beside the original.
        run_cmd: side.desktop ? pythonRun(folder, entry, system) : '',
      },
    ],
  };
}
