/*
 * Checks which file a Python project is started with and by what command, passing the result of
 * pythonEntry on to pythonRun.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { posixSystem } from '../hostSystem';
import { pythonEntry, pythonRun } from './python';

test.each([
  ['src/todo/__init__.py src/todo/__main__.py src/todo/cli.py', 'cd src && python3 -m todo'],
  ['conftest.py setup.py to do/__init__.py to do/a/__init__.py to do/a/b.py', "python3 -m 'to do.a.b'"],
  ['src/todo/__init__.py src/todo/__main__.py app.py', 'python3 app.py'],
  ['tool/__main__.py tool/more.py', 'python3 tool/__main__.py'],
  ['__init__.py cli.py', 'python3 cli.py'],
  ['setup.py', 'python3 setup.py'],
  ['docs/conf.py examples/__main__.py test_tool.py tool/cli.py', 'python3 tool/cli.py'],
  ['docs/conf.py', 'python3 docs/conf.py'],
])('a project of the files %s is started with %s', (names, command) => {
  // Splits only at spaces that follow ".py", so the folder "to do" stays whole.
  const paths = names.split(/(?<=\.py) /);
  const folder = projectTree(Object.fromEntries(paths.map((path) => [path, ''])));
  const sources = paths.map((path) => join(folder, path));
  expect(pythonRun(folder, pythonEntry(folder, sources), posixSystem)).toBe(command);
});
