/*
 * Collects a short picture of a worktree: its top-level names, its manifests, its git state and
 * its own check report. `scanWorktreeReadOnly` runs the four reads side by side and joins the
 * results into texts for the planner prompts and into a list of gates. Each known manifest has a
 * reader that gives a summary line and the gates it suggests. Those gates do not go into the
 * prompts; the planner service hands them to the coercion of the model's answer.
 */
import { readdir } from 'node:fs/promises';
import type { GateSpec } from '../../../shared/autopilot/gates';
import { trimmed } from '../../../shared/jsonValues';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { readProjectChecks } from '../../features/projectChecks';
import { readLocalProjectGitStatus } from '../../git/local/localGit';
import { readJsonAnswer } from '../../models/answers/jsonAnswer';
import { truncateText } from '../../models/answers/text';
import { listedName, readBeginning, resolveWorktreeSubpath } from '../tools/worktreeFiles';

const MAX_READ_FILE_BYTES = 32 * 1024;
const MAX_TOP_FILES = 60;
/**
 * Applied after the gates of the manifests are joined, so a package that has all five known
 * scripts loses its `build` gate.
 */
const MAX_DETECTED_GATES = 4;

/** What the planner is told of a worktree before it looks for itself. */
export interface PlannerScan {
  topFiles: string[];
  /** The gates of a plan for which the model names none. */
  detectedGates: GateSpec[];
  manifestSummary: string;
  gitSummary: string;
  supplementaryChecksSummary: string;
}

interface Manifest {
  line: string;
  gates: GateSpec[];
  /** Its gates count only where no manifest before it gave one. */
  isLastResort?: boolean;
}

/**
 * The order of the entries is kept in the summary and in the gates, and it decides which manifests
 * count as earlier for `isLastResort`.
 */
const MANIFESTS: Record<string, (text: string) => Manifest | undefined> = {
  'package.json': readPackage,
  'go.mod': (text) => ({
    line: `go.mod: ${text.split(/\r?\n/)[0] || 'present'}`,
    gates: [gate('go-test', 'Go tests', 'go', ['test', './...'])],
  }),
  'Cargo.toml': () => ({
    line: 'Cargo.toml: Rust project detected',
    gates: [{ ...gate('cargo-test', 'Cargo tests', 'cargo', ['test']), timeoutMs: 180_000 }],
  }),
  Makefile: (text) => {
    // Only the first fifteen targets are kept, so a `check` that comes later gives no gate.
    const targets: string[] = text.match(/^[\w.-]+(?=:)/gm)?.slice(0, 15) ?? [];
    return {
      line: `Makefile targets: ${targets.join(', ')}`,
      gates: targets.includes('check') ? [gate('make-check', 'Make check', 'make', ['check'])] : [],
      isLastResort: true,
    };
  },
  'pyproject.toml': () => ({
    line: 'pyproject.toml: Python project detected',
    gates: [gate('pytest', 'Pytest', 'pytest', [])],
    isLastResort: true,
  }),
};

/**
 * The order matters twice: it is the order of the gates, and the first two scripts that a package
 * really has become the required ones.
 */
const PACKAGE_SCRIPTS = {
  typecheck: 'Typecheck',
  test: 'Unit tests',
  lint: 'Lint',
  check: 'Project check',
  build: 'Build',
};

/** Never fails: what cannot be read is left out. */
export async function scanWorktreeReadOnly(worktreeRoot: string): Promise<PlannerScan> {
  const [topFiles, manifests, gitSummary, checks] = await Promise.all([
    listTopFiles(worktreeRoot),
    readManifests(worktreeRoot),
    summarizeGit(worktreeRoot),
    summarizeProjectChecks(worktreeRoot),
  ]);
  const gates: GateSpec[] = [];
  for (const manifest of manifests) {
    // With a `go.mod` and a Makefile that has `check`, only the Go gate is taken. With that
    // Makefile and a `pyproject.toml`, `make-check` is taken and Pytest is not, since the list is
    // no longer empty.
    if (!manifest.isLastResort || gates.length === 0) gates.push(...manifest.gates);
  }
  return {
    topFiles,
    detectedGates: gates.slice(0, MAX_DETECTED_GATES),
    manifestSummary: manifests.map(({ line }) => line).join('\n') || 'No standard manifest detected.',
    gitSummary: truncateText(gitSummary, 1200),
    supplementaryChecksSummary: checks ?? 'No .kest-checks.json present.',
  };
}

async function listTopFiles(root: string): Promise<string[]> {
  const entries = await readdir(root, { withFileTypes: true }).catch(() => []);
  const names = entries.map(listedName).filter((name) => name !== '.git/' && name !== 'node_modules/');
  // Sorted before the cut, so the same directory gives the same names whatever order it is read
  // in.
  return names.sort().slice(0, MAX_TOP_FILES);
}

async function readManifests(root: string): Promise<Manifest[]> {
  const manifests = await Promise.all(
    Object.entries(MANIFESTS).map(async ([name, read]) => {
      const text = await readBoundedFile(root, name);
      return text === undefined ? undefined : read(text);
    }),
  );
  // `Promise.all` keeps the order of `MANIFESTS`, however long each read takes. Manifests that
  // gave nothing drop out here.
  return manifests.filter((manifest) => manifest !== undefined);
}

async function readBoundedFile(root: string, relPath: string): Promise<string | undefined> {
  const place = await resolveWorktreeSubpath(root, relPath);
  // A refused path and a failed read both end as undefined, which the caller takes as an absent
  // manifest.
  return 'error' in place
    ? undefined
    : readBeginning(place.target, MAX_READ_FILE_BYTES).catch(() => undefined);
}

function readPackage(text: string): Manifest | undefined {
  const manifest = readJsonAnswer(text);
  if (!manifest) return undefined;
  const scripts = isPlainObject(manifest.scripts) ? manifest.scripts : {};
  const names = Object.keys(scripts).slice(0, 25).join(', ');
  // `index` counts after the filter: with only `test`, `lint` and `build`, the first two are
  // required and `build` is optional.
  return {
    line: `package.json (${trimmed(manifest.name) || 'unnamed'}): scripts = ${names}`,
    gates: Object.entries(PACKAGE_SCRIPTS)
      .filter(([script]) => trimmed(scripts[script]))
      .map(([script, label], index) => ({
        ...gate(script, label, 'npm', ['run', script]),
        required: index < 2,
        // It fetches the fonts of a new project.
        allowNetwork: /\bnext build\b/.test(trimmed(scripts[script])),
      })),
  };
}

function gate(name: string, label: string, executable: string, argv: string[]): GateSpec {
  const usual = { timeoutMs: 120_000, required: true, allowNetwork: false };
  return { id: `gate-${name}`, label, executable, argv, ...usual, origin: 'ai_drafted' };
}

async function summarizeGit(root: string): Promise<string> {
  const { isGitRepo, branch, shortHead, changes, note } = await readLocalProjectGitStatus(root);
  if (!isGitRepo) return note;
  const some = changes?.length ? ` (${changes.slice(0, 8).join(', ')})` : '';
  // An empty list gives 0 and a missing one gives `unknown`. Ten changes give `changes=10` with
  // the first eight named.
  const count = changes?.length ?? 'unknown';
  return `branch=${branch ?? 'detached'} head=${shortHead ?? 'unknown'} changes=${count}${some}`;
}

/** The project's own check report in one line, when it holds checks. */
export async function summarizeProjectChecks(root: string): Promise<string | undefined> {
  const { state, checks } = await readProjectChecks(root);
  const results = checks.map(({ criterion, passed }) => `${criterion}=${passed ? 'PASS' : 'FAIL'}`);
  return results.length > 0 ? `.kest-checks.json (${state}): ${results.join(', ')}` : undefined;
}
