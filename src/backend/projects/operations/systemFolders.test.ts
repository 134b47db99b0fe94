/*
 * Checks on which paths `isSystemFolder` says yes for Linux: some names count only at the root,
 * others with all below, and none on Windows.
 */
import { expect, test } from 'vitest';
import { isSystemFolder } from './systemFolders';

test.each([
  ['/usr', true],
  ['/opt', true],
  ['/etc/some/project', true],
  ['/sys/x', true],
  ['/app', false],
  ['/opt/x', false],
  ['/srv/x', false],
  ['/usr/src/x', false],
  ['/var/www/x', false],
  ['/etcetera', false],
])('%s belongs to the system: %s', (folder, expected) => {
  expect([isSystemFolder(folder, 'linux'), isSystemFolder(folder, 'win32')]).toEqual([expected, false]);
});
