import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, stat, symlink, writeFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import type { DependencyDir } from './dependencies';

const SETTINGS = 'pyvenv.cfg';
/** Scripts are smaller; what is larger is a program and names no environment. */
const MOST_SCRIPT_BYTES = 64 * 1024;

/**
 * A Python environment of the copy's own that finds the packages of the live one: what is installed into it stays in
 * it. On Windows, where programs name their environment in ways of their own, it is the live one.
 */
export async function linkEnvironment(
  { path, live }: DependencyDir,
  root: string,
  copy: string,
): Promise<void> {
  const place = join(copy, path);
  if (!existsSync(join(live, 'bin/python'))) return symlink(live, place, 'junction');
  await mkdir(place, { recursive: true });
  if (existsSync(join(live, SETTINGS))) await copyFile(join(live, SETTINGS), join(place, SETTINGS));
  else await writeFile(join(place, SETTINGS), `home = ${join(live, 'bin')}\n`);

  const names = [live, join(root, path)];
  await mkdir(join(place, 'bin'));
  for (const name of await readdir(join(live, 'bin'))) {
    const [source, at] = [join(live, 'bin', name), join(place, 'bin', name)];
    const script = await readScript(source);
    if (script === undefined) await symlink(source, at);
    else {
      const text = names.reduce((result, old) => result.replaceAll(old, place), script);
      await writeFile(at, text, { mode: 0o755 });
    }
  }

  for (const version of await readdir(join(live, 'lib'))) {
    const packages = join(live, 'lib', version, 'site-packages');
    if (!existsSync(packages)) continue;
    const own = join(place, 'lib', version, 'site-packages');
    await mkdir(own, { recursive: true });
    await writeFile(join(own, 'live_packages.pth'), 'import live_packages\n');
    await writeFile(join(own, 'live_packages.py'), livePackages(packages, live, root, copy));
  }
}

async function readScript(file: string): Promise<string | undefined> {
  const facts = await stat(file).catch(() => undefined);
  if (!facts?.isFile() || facts.size > MOST_SCRIPT_BYTES) return undefined;
  const text = await readFile(file, 'utf8');
  return text.includes('\0') ? undefined : text;
}

/** What is installed in place lies in the worktree: the copy of it is to be checked. */
function livePackages(packages: string, live: string, root: string, copy: string): string {
  return `import site, sys

worktree, copy, live = ${[root, copy, live].map((folder) => JSON.stringify(folder + sep)).join(', ')}


def in_copy(path):
    is_source = (path + "/").startswith(worktree) and not path.startswith((copy, live))
    return copy + path[len(worktree):] if is_source else path


sys.dont_write_bytecode = True
site.addsitedir(${JSON.stringify(packages)})
sys.path[:] = map(in_copy, sys.path)
for name, finder in list(sys.modules.items()):
    if name.startswith("__editable__") and hasattr(finder, "MAPPING"):
        finder.MAPPING = {package: in_copy(path) for package, path in finder.MAPPING.items()}
`;
}
