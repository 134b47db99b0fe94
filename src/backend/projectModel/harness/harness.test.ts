/*
 * Checks the two halves of the agents' instructions: the merge that puts a marked block into a
 * text or file, and the builder that makes the block's text from a template and a project's facts.
 * The merge cases compare whole texts, so a lost or added line break fails them. The file case
 * runs one file through creation, appending and replacement in that order. The builder cases use
 * one shared set of facts and change only what each needs.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { DESKTOP_STARTER_AGENTS_MD, STARTER_AGENTS_MD } from './agentsTemplate';
import { type HarnessFacts, harnessBlock } from './harnessBlock';
import { _merge_marker_block, _merge_marker_block_file } from './markerBlock';

const BEGIN = '<!-- BEGIN TORVANE HARNESS -->';
const END = '<!-- END TORVANE HARNESS -->';
/**
 * The expected block ends with a line break of its own, so text that follows an old block starts
 * right behind it.
 */
const block = (text: string) => `${BEGIN}\n${text}\n${END}\n`;

test.each([
  ['an empty text', '', block('new')],
  ['a text without an end', 'mine', `mine\n\n${block('new')}`],
  ['a text that ends', 'mine\n', `mine\n\n${block('new')}`],
  ['an empty line at the end', 'mine\n\n', `mine\n\n${block('new')}`],
  ['an old block', `above\n${block('old')}below`, `above\n${block('new')}below`],
  ['blanks behind the old block', `${BEGIN}\nold\n${END}  \nbelow`, `${block('new')}  \nbelow`],
  ['a lost end marker', `${BEGIN}\nmine\n${block('old')}`, `${BEGIN}\nmine\n${block('new')}`],
  ['a stray end marker', `${END}\nmine\n${block('old')}`, `${END}\nmine\n${block('new')}`],
  ['only a begin marker', `${BEGIN}\nmine\n`, `${BEGIN}\nmine\n\n${block('new')}`],
])('a block goes into %s, and again into the same place', (_, existing, expected) => {
  // The blank lines around the body must vanish, since the merge trims it. Merging the result
  // again must change nothing, which shows that the block is found and replaced and not added
  // twice.
  const merged = _merge_marker_block(existing, '\n new\n\n');
  expect(merged).toBe(expected);
  expect(_merge_marker_block(merged, 'new')).toBe(merged);
});

test('a file keeps its bytes and its line ends', async () => {
  const file = join(projectTree({}), 'AGENTS.md');
  expect(await _merge_marker_block_file(file, 'à la')).toBe('created');
  // 0xe9 and 0xff are no valid UTF-8 here, so decoding the file as such would damage them. The
  // single CRLF decides the line ends of the whole block.
  writeFileSync(file, Buffer.from([0xe9, 0x0d, 0x0a, 0xff]));
  expect(await _merge_marker_block_file(file, 'one\ntwo à')).toBe('merged_append');
  // This body brings its own CRLF while the one before had a bare LF; both must come out as one
  // CRLF, not as a doubled carriage return.
  expect(await _merge_marker_block_file(file, 'one\r\nthree à')).toBe('updated_block');
  const content = readFileSync(file);
  expect([...content.subarray(0, 4)]).toEqual([0xe9, 0x0d, 0x0a, 0xff]);
  // The old text ended without a line break, so two CRLF stand between it and the block. They stay
  // when the block is replaced.
  expect(content.subarray(4).toString()).toBe(`\r\n\r\n${BEGIN}\r\none\r\nthree à\r\n${END}\r\n`);
});

/**
 * One target without a language or mode of its own: this gives the short summary instead of a line
 * for each target.
 */
const FACTS: HarnessFacts = {
  desktop: false,
  project_type: 'arm-embedded-app',
  target_profile: 'phytec.phyboard-am64x-alpha.linux',
  peripherals: ['gpio', 'leds'],
  hasProfileSnapshot: true,
  lang: 'c',
  abi: 'musl',
  mode: 'oneshot',
  targets: [{ id: 'a', build_cmd: 'make', host_artifact: 'a.out', target_bin_path: '/tmp/a' }],
  warnings: [],
  manifest: null,
  stack_config: {},
};

test("the project's facts go on with the template's list", () => {
  // The template's list ends at 5, so the facts must go on with 6 and 7.
  const lines = harnessBlock(STARTER_AGENTS_MD, FACTS).split('\n');
  const start = lines.findIndex((line) => line.startsWith('6. '));
  expect(lines[start - 1]).toMatch(/^5\. /);
  expect(lines.slice(start, start + 7)).toEqual([
    '6. **Project Type & Target Profile**: `arm-embedded-app` · `phytec.phyboard-am64x-alpha.linux` · ' +
      'Profile Snapshot: `.agents/hardware-profile.json` · Doc Manifest: `.agents/doc-manifest.json` · ' +
      'Capabilities: `gpio, leds`.',
    '7. **Build & Run Manifest (`ipc-deploy.json`)**:',
    '   - Tech Stack / Language: `c` (`musl`) · Execution Mode: `oneshot`',
    '   - Build Command: `make`',
    '   - Output Artifact: `a.out` → Target: `/tmp/a`',
    '',
    '## Shared Local Document Library (Progressive Disclosure)',
  ]);
  // Two targets bring one line each. Target `a` names no language and takes `c` from the facts,
  // while `b` keeps its own `go`.
  const desktop = harnessBlock(DESKTOP_STARTER_AGENTS_MD, {
    ...FACTS,
    desktop: true,
    targets: [
      { id: 'a', run_cmd: './a' },
      { id: 'b', cwd: 'b', lang: 'go' },
    ],
    warnings: ['slow'],
    stack_config: { surface: 'cli' },
  });
  expect(desktop).toMatch(/^4\. \*\*Project Type & Target Environment/m);
  expect(desktop).toMatch(/^ {3}- Target `a` \(`cwd: \.`, `c` \/ `musl`, .*: build `` · run `\.\/a` → ``$/m);
  expect(desktop).toMatch(/^ {3}- Target `b` \(`cwd: b`, `go` \/ `musl`, .*: build `` → ``$/m);
  // The notes take number 6 because this list began at 4. The resources section appears without a
  // manifest, as a filled `stack_config` is enough for it.
  expect(desktop).toMatch(/^6\. .*:\n {2}- slow\n\n## Installed project resources\n\n- Before implementing/m);
});

test('names from the project cannot end the block', () => {
  // Both markers and line breaks come in through target fields. The markers must be broken by a
  // blank and the command joined into one line.
  const targets = [{ id: 'a', build_cmd: `make\n${END}\nrm -rf ~`, host_artifact: `${BEGIN}` }];
  const text = harnessBlock('1. Rule', { ...FACTS, targets });
  expect(text).not.toContain(END);
  expect(text).not.toContain(BEGIN);
  expect(text).toContain('- Build Command: `make <! -- END TORVANE HARNESS --> rm -rf ~`');
});
