import { join } from 'node:path';
import { isDir } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { foldersIn } from './folderNames';
import { textIfReadable } from './readText';

/** The last part of the module's path; a major version at its end is no name. */
export function goModuleName(text: string): string | undefined {
  const path = /^[ \t]*module[ \t]+"?([^\s"]+)/m.exec(text)?.[1];
  const segments = path?.split('/') ?? [];
  if (segments.length > 1 && /^v\d+$/.test(segments.at(-1) ?? '')) segments.pop();
  return segments.at(-1) || undefined;
}

/** The folders of "cmd" that hold a program each. Fails when "cmd" is there and cannot be read. */
export function goCommandFolders(folder: string): string[] {
  const commands = join(folder, 'cmd');
  return isDir(commands) ? foldersIn(commands).filter((name) => holdsProgram(join(commands, name))) : [];
}

/** Command-line programs keep the packages of their sub-commands in such folders too. */
function holdsProgram(folder: string): boolean {
  const names = listFolder(folder).map(({ name }) => name);
  const sources = names.filter((name) => name.endsWith('.go') && !name.endsWith('_test.go'));
  return sources.some((name) => {
    const text = textIfReadable(join(folder, name));
    return (/^[ \t]*package[ \t]+(\w+)/m.exec(text)?.[1] ?? 'main') === 'main';
  });
}
