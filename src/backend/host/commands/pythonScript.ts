import { join } from 'node:path';
import { isDir, isFile } from '../../paths/fileTests';
import { textIfReadable } from '../../projectModel/buildFiles/readText';

/** The first program that a project's description names, with the function that it begins in. */
const DECLARED =
  /^\[(?:project\.(?:gui-)?scripts|tool\.poetry\.scripts)\]\s*(?:#.*[\r\n]\s*)*["'\w.-]+\s*=\s*["']((\w+)[\w.]*):(\w+)["']/m;

/** How the program starts that a Python project would install; nothing when it names none, or its code lies elsewhere. */
export function declaredStart(folder: string): string {
  const [, module, top = '', begin] = DECLARED.exec(textIfReadable(join(folder, 'pyproject.toml'))) ?? [];
  const isIn = (place: string) => isDir(join(folder, place, top)) || isFile(join(folder, place, `${top}.py`));
  const holder = module && ['', 'src'].find(isIn);
  if (holder === undefined) return '';
  const start = `python3 -c "from ${module} import ${begin}; raise SystemExit(${begin}())"`;
  return holder ? `cd ${holder} && ${start}` : start;
}
