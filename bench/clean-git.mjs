// Clean Git's list for many worktrees and branches, beside `git status` in one worktree after the other. For a quiet machine.
//   node bench/clean-git.mjs [files]
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

/**
 * Builds a repository with a long base history, 300 branches and 12 extra worktrees, then times
 * inspectCleanGit on it against one `git status` per worktree, run in turn. The history goes in as
 * a single fast-import stream, and the function under test is bundled from its TypeScript source.
 * The run succeeds if the list takes less than LIMIT times as long as the statuses. It all lives
 * in one temporary folder, which the finally block removes.
 */
const LIMIT = 2;
const FILES = Number(process.argv[2] ?? 20_000);
const BASE_COMMITS = 3000;
const BRANCHES = 300;
const WORKTREES = 12;

const folder = mkdtempSync(join(tmpdir(), 'bench-'));
const root = join(folder, 'app');
const git = (args, input) =>
  execFileSync('git', ['-C', root, ...args], { input, encoding: 'utf8', maxBuffer: 1e9 });
try {
  execFileSync('git', ['init', '--quiet', '--initial-branch=main', root]);
  git(['fast-import', '--quiet'], history());
  // fast-import writes objects and refs but neither index nor working files; without this, main's
  // files would show as deleted in the root's status.
  git(['reset', '--quiet', '--hard']);
  const worktrees = Array.from({ length: WORKTREES }, (_, number) => join(folder, `work-${number}`));
  for (const [number, path] of worktrees.entries())
    git(['worktree', 'add', '--quiet', path, `work-${number}`]);

  const inspectCleanGit = await bundled();
  const measure = async () => {
    const status = await timed(() => {
      for (const path of [root, ...worktrees]) git(['-C', path, 'status', '--porcelain']);
    });
    const list = await timed(async () => {
      const { mergedBranches } = await inspectCleanGit(root, { fetchRemote: false });
      // Kinds 0 and 1 of history count as merged: 2 * 300 / 3 = 200. A list cut short would be
      // fast for the wrong reason.
      if (mergedBranches.length !== (2 * BRANCHES) / 3) throw new Error('Branches are missing.');
    });
    return { status, list };
  };
  // This round is thrown away, so that neither side pays for cold caches in the one that counts.
  await measure();
  const { status, list } = await measure();
  const seconds = (ms) => `${(ms / 1000).toFixed(1)} s`;
  console.log(`load ${loadavg()[0].toFixed(1)}; git status ${seconds(status)}, Clean Git ${seconds(list)}`);
  process.exitCode = list < LIMIT * status ? 0 : 1;
} finally {
  rmSync(folder, { recursive: true, force: true });
}

/** Of three branches one is merged, one was copied into the base commit by commit, and one is open. */
function history() {
  const lines = [];
  const commit = (branch, start, files) => {
    lines.push(
      `commit refs/heads/${branch}`,
      'committer Bench <bench@example.com> 1700000000 +0000',
      'data 0',
    );
    // Without a start, fast-import continues from the branch's current tip.
    if (start) lines.push(`from refs/heads/${start}`);
    for (const file of files) lines.push(`M 644 inline ${file}`, `data ${file.length}`, file);
  };
  const files = Array.from({ length: FILES }, (_, number) => `src/${number % 100}/${number}`);
  commit('main', '', files);
  for (let number = 0; number < BRANCHES; number += 1) {
    const [branch, kind] = [`work-${number}`, number % 3];
    const own = [`new/${number}/a`, `new/${number}/b`];
    // Only the first of the two commits names main as its start; a merged branch gets none here.
    for (const [index, file] of own.entries()) if (kind) commit(branch, index === 0 && 'main', [file]);
    for (let more = 0; more < BASE_COMMITS / BRANCHES; more += 1)
      commit('main', '', [`log/${number}/${more}`]);
    if (kind === 1) for (const file of own) commit('main', '', [file]);
    // The branch points at main's tip of this moment, and later rounds move main on.
    if (!kind) lines.push(`reset refs/heads/${branch}`, 'from refs/heads/main', '');
  }
  return `${lines.join('\n')}\n`;
}

async function timed(work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function bundled() {
  const outfile = join(folder, 'cleanGit.mjs');
  const source = fileURLToPath(new URL('../src/core/git/cleanup/cleanGit.ts', import.meta.url));
  await build({ entryPoints: [source], bundle: true, platform: 'node', format: 'esm', outfile });
  return (await import(outfile)).inspectCleanGit;
}
