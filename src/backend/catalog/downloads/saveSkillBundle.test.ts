/*
 * Stores skill bundles in a fresh data folder and looks at both the answer and the disk. One test
 * follows a valid bundle through to its files and its record. The other sends bundles that must be
 * refused, and expects an answer with ok: false rather than a thrown error.
 */
import { existsSync, mkdirSync, readFileSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { sha256Text } from '../../../node/digest';
import type { JsonObject } from '../../../shared/settings/records';
import { catalogWorld, inData } from '../catalogWorld.fixture';
import { saveDownloadedSkillBundleToDisk } from './saveSkillBundle';

const file = (rel_path: string, text = 'x', more: JsonObject = {}) => ({
  rel_path,
  content_b64: Buffer.from(text).toString('base64'),
  ...more,
});

test('a skill is stored with its files and its record when every digest is right', async () => {
  catalogWorld();
  const files = [file('a/b.md', 'b'), file('Z.md', 'z', { sha256: sha256Text('z').toUpperCase() })];
  // The bundle lists a/b.md first, but the digest takes Z.md first, since capitals sort before
  // small letters.
  const sha256 = sha256Text(`Z.md:${sha256Text('z')}\na/b.md:${sha256Text('b')}`);
  const bundle = { id: 'skill.My skill!', version: '3', sha256, files, skill: { board_id: 'x' } };
  // The prefix is cut off, and the blank and the exclamation mark each become a hyphen.
  const folder = inData('downloads/skills/My-skill-');
  expect(await saveDownloadedSkillBundleToDisk(bundle)).toEqual({
    ok: true,
    saved_to: folder,
    skill_name: 'My-skill-',
    file_count: 2,
  });
  expect(readFileSync(`${folder}/a/b.md`, 'utf8')).toBe('b');
  expect(JSON.parse(readFileSync(`${folder}/skill-meta.json`, 'utf8'))).toMatchObject({
    board_id: 'x',
    id: 'skill.My skill!',
    installed_version: '3',
    sha256,
  });
});

// Where a good file comes first, a refusal at the second shows that checking ends before writing
// starts. The name !! shrinks to a hyphen and then to nothing.
test.each<[string, JsonObject, string]>([
  ['no name', { skill_name: '!!', files: [file('a')] }, 'Invalid skill_name'],
  ['no files', {}, 'contains zero files'],
  ['a file above the skill', { files: [file('a'), file('b/../../c')] }, "Unsafe relative path 'b/../../c'"],
  ['a changed file', { files: [file('a'), file('b', 'b', { sha256: 'ff' })] }, "mismatch in skill file 'b'"],
  ['a changed bundle', { files: [file('a')], sha256: 'ff' }, 'Skill bundle SHA-256 mismatch: expected ff'],
  [
    'a record that no catalog can show',
    { files: [file('a')], skill: { board_id: 7 } },
    'damaged description',
  ],
  ['a file behind a link', { files: [file('a'), file('away/b')] }, "write skill file 'away/b' through"],
])('a skill with %s is refused before anything is written', async (_, bundle, error) => {
  catalogWorld();
  const folder = inData('downloads/skills/s');
  mkdirSync(folder, { recursive: true });
  // The link is there in every case, but only away/b passes through it.
  symlinkSync(tmpdir(), `${folder}/away`);
  const answer = await saveDownloadedSkillBundleToDisk({ skill_name: 's', ...bundle });
  expect(answer).toEqual({ ok: false, error: expect.stringContaining(error) });
  expect(existsSync(`${folder}/a`)).toBe(false);
});
