/*
 * Checks how built-in, offered and downloaded rows come together in the catalogs of profiles,
 * skills and documents, and what a profile's snapshot holds. Each test calls `catalogWorld` before
 * it adds its own offer or downloads, then compares the merged rows. Many of the rows are wrong on
 * purpose, to show whether a bad member costs the whole row or only itself.
 */
import { expect, test } from 'vitest';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { JsonObject } from '../../../shared/settings/records';
import { addToData, catalogWorld, documentSource } from '../catalogWorld.fixture';
import { bundledLibrary } from '../documents/bundledLibrary.fixture';
import { _resolve_hardware_profile_snapshot } from '../profileSnapshot';
import { get_merged_documentation_catalog } from './documents';
import { _get_profile_peripherals, get_merged_hardware_profiles } from './hardwareProfiles';
import { get_merged_skills_catalog } from './skills';

/**
 * The keys of `rows` are the names under which the catalogs ask for their cached rows.
 */
const offer = (rows: JsonObject) => addToData({ 'remote-catalog.json': rows });

test('profiles: downloads win over the offer and that over the built-in rows; what is no profile is left out', () => {
  catalogWorld();
  // The id in spaces meets the built-in one after trimming. What the rows say about `builtin` is
  // overruled both ways. "../up" is no safe id, and the text "gpio" in place of a list costs its
  // whole row.
  offer({
    hardware_profiles: [
      { id: ` ${REFERENCE_BOARD_PROFILE} `, soc: 'offered', display: 'offered', builtin: false },
      { id: 'new', builtin: true, peripherals: ['can'] },
      { id: '../up' },
      { id: 'ipc.am64x-orvanta.linux', peripherals: 'gpio' },
      'text',
    ],
  });
  // The third download is broken JSON and must add no profile.
  addToData({
    'downloads/profiles/a/catalog-entry.json': { id: REFERENCE_BOARD_PROFILE, display: 'downloaded' },
    'downloads/profiles/b/ipc-profile.json': { id: 'former' },
    'downloads/profiles/c/catalog-entry.json': '{',
  });
  const profiles = get_merged_hardware_profiles();
  // Built-in rows keep their places even when they are overlaid; new ids follow in the order of
  // offer and download.
  expect(profiles.map(({ id, builtin }) => [id, builtin])).toEqual([
    [REFERENCE_BOARD_PROFILE, true],
    ['desktop.host-os.native', true],
    ['ipc.am64x-orvanta.linux', false],
    ['ipc.imx8mp-celvane.linux', false],
    ['new', false],
    ['former', false],
  ]);
  // One member from each source: `soc` from the offer, `display` from the download, `board_family`
  // from the built-in row.
  expect(profiles[0]).toMatchObject({ soc: 'offered', display: 'downloaded', board_family: 'am64x' });
  // Still the built-in list, because the offered row with "gpio" was dropped whole.
  expect(profiles[2]?.peripherals).toContain('rs485');
  expect(_get_profile_peripherals('new')).toEqual(['can']);
  // This profile names no peripherals, so it gets those of the reference board.
  expect(_get_profile_peripherals('former')).toHaveLength(14);
});

test('skills: a built-in one counts as installed, an offered one only when it is here', () => {
  catalogWorld();
  offer({ skills_and_tools: [{ id: 'skill.a', version: '2.0' }, { id: 'skill.b' }, { version: '1' }] });
  addToData({ 'downloads/skills/a/skill-meta.json': { id: 'skill.a', version: '1.5', board_id: null } });
  const rows = get_merged_skills_catalog().map((skill) => [
    skill.id,
    skill.installed,
    skill.installed_version,
    skill.latest_version,
  ]);
  // The first two built-in rows are skipped. For "skill.a" the offered 2.0 stays the latest
  // version while the downloaded 1.5 is the installed one. "skill.b" names no version and gets
  // 1.0.0 as its latest.
  expect(rows.slice(2)).toEqual([
    ['tool.ipc-board-info', true, '1.0.0', '1.0.0'],
    ['skill.a', true, '1.5', '2.0'],
    ['skill.b', false, null, '1.0.0'],
  ]);
});

test('a name or description that is no text says nothing, and the row stays', () => {
  catalogWorld();
  offer({ skills_and_tools: [{ id: 'skill.a', name: 7, description: { en: 'a skill' } }] });
  // An offered skill with a new id stands last, since the map appends it.
  const row = get_merged_skills_catalog().at(-1);
  expect([row?.id, row?.name, row?.description]).toEqual(['skill.a', undefined, undefined]);
});

test('documents: an offer adds to the library, but says neither where sources lie nor where files may go', async () => {
  const source = documentSource({ doc_id: 'web', title: 'Web', project_types: ['desktop-app'] }, 'text');
  catalogWorld({ 'docs/library/stack/web.md': source, 'docs/library/common/agents-md.md': '# Rules' });
  // The unknown layer turns into "board" while the path from the library stays. The last row is
  // dropped for the ".." in its path.
  offer({
    documentation_library: [
      { doc_id: 'web', version: '2', source_file: 'docs/secret.md', layer: 'nonsense' },
      { id: 'manual', board_id: 'x' },
      { doc_id: 'bad', rel_path: '.agents/docs/../../x.md' },
    ],
  });
  const documents = await get_merged_documentation_catalog(bundledLibrary);
  expect(documents.map(({ id, layer, rel_path, source_file }) => [id, layer, rel_path, source_file])).toEqual(
    [
      ['web', 'board', '.agents/docs/stack/web.md', 'docs/library/stack/web.md'],
      ['manual', 'board', '.agents/docs/board/manual.md', undefined],
    ],
  );
  // The offer named no `tier`, so the library's value remains although `layer` has changed.
  expect(documents[0]).toMatchObject({ title: 'Web', version: '2', tier: 'stack' });
});

test('the snapshot of a profile holds what is known of its system, and no other board’s devices', () => {
  catalogWorld();
  offer({
    hardware_profiles: [
      { id: 'own', target_os: { arch: 'riscv64' }, target_nodes: { leds: 'here' } },
      { id: 'odd', target_os: ['list'] },
    ],
  });
  // Only the reference board's snapshot may show this file's content.
  addToData({ 'board-profile.json': { serial: 7 } });
  const facts = (id: string) => {
    const { profile_id, headless, target_os, target_nodes, live_board_profile } =
      _resolve_hardware_profile_snapshot(id);
    return { profile_id, headless, target_os, target_nodes, live_board_profile };
  };
  const plain = { arch: 'aarch64', platform: 'Linux' };
  expect(facts(REFERENCE_BOARD_PROFILE)).toMatchObject({
    target_os: { kernel: '5.10.120' },
    target_nodes: { can: 'can0 (m_can SocketCAN)' },
    live_board_profile: { serial: 7 },
  });
  expect(facts('ipc.imx8mp-celvane.linux')).toMatchObject({ headless: false, target_os: plain });
  expect(facts('own')).toMatchObject({ target_os: { arch: 'riscv64' }, target_nodes: { leds: 'here' } });
  // The row check does not look at `target_os`, so the profile stays and the snapshot itself has
  // to turn the list down.
  expect(facts('odd')).toMatchObject({ headless: true, target_os: plain });
  // An unknown id gets the reference board's profile, but neither its system, its device nodes nor
  // the live data.
  expect(facts('unknown')).toEqual({
    profile_id: REFERENCE_BOARD_PROFILE,
    headless: true,
    target_os: plain,
    target_nodes: undefined,
    live_board_profile: undefined,
  });
});
