/*
 * Runs the whole injection on temporary project folders and checks the files, the archive and the
 * manifest that result. The catalogs are the bundled ones with the list of downloads replaced, so
 * a test controls which skills are on offer. Several tests inject repeatedly into one folder,
 * because what counts as the user's own depends on the manifest of the run before.
 */
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { JsonObject } from '../../../shared/settings/records';
import { createCatalogs } from '../../catalog/catalogs';
import { bundledLibrary } from '../../catalog/documents/bundledLibrary.fixture';
import type { DownloadedSkillRecord } from '../../catalog/downloads/downloadedSkills';
import { addFiles, projectTree } from '../../paths/projectTree.fixture';
import { inject_into_project } from '../injection/injectIntoProject';

/**
 * Projects injected with just the language C get this profile, so downloads for this board apply
 * to them.
 */
const BOARD = 'phytec.phyboard-am64x-alpha.linux';

const withDownloads = (...skills: (Partial<DownloadedSkillRecord> & { local_dir: string })[]) => ({
  ...createCatalogs(bundledLibrary),
  // The empty id comes first, so a record that has one replaces it.
  downloadedSkills: () => skills.map((skill) => ({ id: '', ...skill })),
});

const manifestOf = (folder: string): JsonObject =>
  JSON.parse(readFileSync(join(folder, '.agents/doc-manifest.json'), 'utf8'));

test('downloaded skills come along for the boards that a project uses', async () => {
  const skill = projectTree({
    'SKILL.md': 'new',
    'skill-meta.json': '{}',
    'a/skill-meta.json': '{}',
    'a/tool.mjs': 'tool',
  });
  // A read-only original, as in an installed application. The copy gets 0o444 | 0o200, which is
  // 0o644, and can be written to.
  chmodSync(join(skill, 'SKILL.md'), 0o444);
  symlinkSync('/etc', join(skill, 'a/link'));
  const record = { skill_name: 'skill.radio', board_id: BOARD, local_dir: skill };
  // One record that fits, one for a board that the project does not use, and one whose name would
  // lead out of the skills folder.
  const catalogs = withDownloads(
    record,
    { ...record, skill_name: 'other', board_id: 'another.board' },
    { ...record, skill_name: '../out' },
  );
  // No manifest lists this skill, so its SKILL.md counts as the user's. The other file has no
  // counterpart in the download and is not touched.
  const folder = projectTree({
    '.agents/skills/radio/mine.md': 'mine',
    '.agents/skills/radio/SKILL.md': 'my own skill of this name',
  });
  await inject_into_project(folder, { lang: 'c' }, catalogs);
  // The second run finds its own earlier copy of the tool, which it may replace without archiving.
  addFiles(skill, { 'a/tool.mjs': 'newer tool' });
  await inject_into_project(folder, { lang: 'c' }, catalogs);

  const place = join(folder, '.agents/skills');
  const has = (path: string) => existsSync(join(place, path));
  expect(readFileSync(join(place, 'radio/a/tool.mjs'), 'utf8')).toBe('newer tool');
  expect(['radio/SKILL.md', 'radio/mine.md'].every(has)).toBe(true);
  const archive = join(folder, '.agents/inactive');
  const kept = readdirSync(archive, { recursive: true }).map((name) => join(archive, String(name)));
  const texts = kept.filter((path) => statSync(path).isFile()).map((path) => readFileSync(path, 'utf8'));
  // Exactly one text: neither the old tool nor the installed SKILL.md was archived by the second
  // run.
  expect(texts).toEqual(['my own skill of this name']);
  expect(
    ['radio/skill-meta.json', 'radio/a/skill-meta.json', 'radio/a/link', 'other', '../out'].some(has),
  ).toBe(false);
  expect(manifestOf(folder).skills).toContain('.agents/skills/radio/SKILL.md');
});

test('a change of the user in a skill of ours is kept once, and our own earlier text is not', async () => {
  const skill = projectTree({ 'SKILL.md': 'first' });
  const catalogs = withDownloads({ id: 'radio', board_id: BOARD, local_dir: skill });
  const folder = projectTree({});
  const path = '.agents/skills/radio/SKILL.md';
  const build = async (text: string) => {
    addFiles(skill, { 'SKILL.md': text });
    await inject_into_project(folder, { lang: 'c' }, catalogs);
  };
  // Each build replaces the copy of the one before. That copy is listed and carries the fixed old
  // time, so nothing is archived.
  for (const text of ['first', 'second', 'third']) await build(text);
  expect(existsSync(join(folder, '.agents/inactive'))).toBe(false);
  // Written now, the file is younger than the manifest, which marks it as changed by the user.
  addFiles(folder, { [path]: 'third, and mine' });
  // The first build archives the change and restores the text, the second finds equal files and
  // stops early, and the third replaces a copy of ours. That leaves one stamp.
  for (const text of ['third', 'third', 'fourth']) await build(text);
  const [stamp = '', ...more] = readdirSync(join(folder, '.agents/inactive'));
  expect(more).toEqual([]);
  // Below the stamp the file keeps the path that it had in the project.
  expect(readFileSync(join(folder, '.agents/inactive', stamp, path), 'utf8')).toBe('third, and mine');
});

// The expected text tells which skill won: "downloaded" is all that the download's SKILL.md holds,
// the other is how the application's own begins.
test.each([
  ['1.10', 'downloaded'],
  ['1.1.9', '---\nname: phyboard-am64x'],
])(
  "version %s of the board's skill is used when it is not older than the application's own",
  async (version, text) => {
    // The script can be empty, since just its presence is tested.
    const skill = projectTree({ 'SKILL.md': 'downloaded', 'scripts/board_tool.mjs': '' });
    const catalogs = withDownloads({
      id: 'skill.phyboard-am64x',
      board_id: BOARD,
      version,
      local_dir: skill,
    });
    const folder = projectTree({});
    await inject_into_project(folder, { lang: 'c' }, catalogs);
    expect(
      readFileSync(join(folder, '.agents/skills/phyboard-am64x/SKILL.md'), 'utf8').startsWith(text),
    ).toBe(true);
    // Two entries in either order: the board's skill is not listed twice when the download takes
    // its place.
    expect(manifestOf(folder).skills).toEqual([
      expect.stringMatching(/\/(phyboard-am64x|kest-arm-embedded-app)\/SKILL\.md$/),
      expect.stringMatching(/\/(phyboard-am64x|kest-arm-embedded-app)\/SKILL\.md$/),
    ]);
  },
);

test('what earlier versions installed is put away, and only that', async () => {
  // One name with an older prefix, one of the skills for screens, and one that is known from the
  // manifest alone.
  const former = ['varnet-arm-embedded-app', 'kest-gui', 'removed'].map(
    (name) => `.agents/skills/${name}/SKILL.md`,
  );
  // Each file contains its own path, by which it can be recognized after the move.
  const files = Object.fromEntries([...former, '.agents/skills/mine/SKILL.md'].map((path) => [path, path]));
  const folder = projectTree({
    ...files,
    '.agents/docs/module/gpio.md': 'old copy',
    '.agents/docs/module/mine.md': 'mine',
    '.agents/doc-manifest.json': JSON.stringify({
      skills: former,
      documents: ['gpio', 'mine'].map((name) => ({ rel_path: `.agents/docs/module/${name}.md` })),
    }),
  });
  // The archive folder exists beforehand, so moving must cope with that.
  mkdirSync(join(folder, '.agents/inactive'));
  const { file_actions } = await inject_into_project(folder, { lang: 'c' }, withDownloads());
  for (const path of former) {
    // The report names the folder that the skill was moved to, relative to the project.
    const place = file_actions[path]?.replace('archived at ', '') ?? '';
    expect(readFileSync(join(folder, place, 'SKILL.md'), 'utf8')).toBe(path);
  }
  const has = (path: string) => existsSync(join(folder, path));
  // The skill stays because the old manifest does not list it. The document is listed, but stays
  // because the library does not know it.
  expect(has('.agents/skills/mine/SKILL.md') && has('.agents/docs/module/mine.md')).toBe(true);
  // The library knows this one, and the new manifest no longer includes it.
  expect(has('.agents/docs/module/gpio.md')).toBe(false);
});
