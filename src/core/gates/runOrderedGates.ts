import { randomUUID } from 'node:crypto';
import { existsSync, realpathSync } from 'node:fs';
import { join } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import type {
  CompletionTier,
  GateIsolationMode,
  GateResultRecord,
  GateSpec,
} from '../../shared/autopilot/gates';
import { isPathInsideOrEqual } from '../git/paths';
import type { OutputSigns } from './outputSigns';
import { isSafeRelativeSubpath, normalizeRelPath } from './references/paths';
import { looksAtNoSource } from './references/typeChecks';
import { type GateRun, runGate } from './runGate';
import { provideBrowsers } from './sandbox/browserFolders';
import { buildScrubbedGateEnv, proxySettings, withInstalledTools } from './sandbox/gateEnvironment';
import { detectGateIsolationMode } from './sandbox/isolationMode';
import { findSkippedTargets } from './skippedTargets';
import { copyForOneGate, type GateCopy, type MaterializedSnapshot } from './snapshot/readOnlyCopy';

export const DEFAULT_GATE_TIMEOUT_MS = 120_000;
export const MIN_GATE_TIMEOUT_MS = 5000;
export const MAX_GATE_TIMEOUT_MS = 600_000;

export interface GateBatchOptions {
  batchId: string;
  planVersion: number;
  gates: readonly GateSpec[];
  lockedIsolationMode: GateIsolationMode;
  /** An operation is asked anew before each gate. */
  requireOsSandbox: boolean | (() => boolean);
  materialized: GateCopy & Pick<MaterializedSnapshot, 'snapshot' | 'materializedVerificationHashes'>;
  signal?: AbortSignal;
  probeIsolationMode?(): GateIsolationMode | Promise<GateIsolationMode>;
}

/** Why required gates that have passed prove nothing. */
export interface Idleness {
  /** For which `make` did nothing. */
  targets: string[];
  /** The labels of gates in which no test ran. */
  untested: string[];
  /** The labels of gates whose `tsc` had no file to look at. */
  sourceless: string[];
}

export interface GateBatchResult {
  batchId: string;
  /** In the order in which the gates ran. */
  records: GateResultRecord[];
  allRequiredPassed: boolean;
  idle: Idleness;
  /** Nothing else is to be concluded then. */
  aborted: boolean;
  completionTier: CompletionTier;
  sandboxBlocked?: { reason: string; strictBlocked: boolean };
}

/** Runs a plan's gates once, the required ones first, until one of those fails. Throws for an unsafe `cwdRel`. */
export async function runOrderedGates(options: GateBatchOptions): Promise<GateBatchResult> {
  const { batchId, gates, materialized, signal } = options;
  const records: GateResultRecord[] = [];
  const idle: Idleness = { targets: [], untested: [], sourceless: [] };
  const blocked = (reason: string): GateBatchResult => ({
    batchId,
    records,
    allRequiredPassed: false,
    idle,
    aborted: false,
    completionTier: 'host_checked',
    sandboxBlocked: { reason, strictBlocked: isStrict(options) },
  });
  const refusal = await whyBlocked(options);
  if (refusal) return blocked(refusal);

  const required = gates.filter((gate) => gate.required);
  const ordered = [...required, ...gates.filter((gate) => !gate.required)];
  for (const [at, gate] of ordered.entries()) {
    if (signal?.aborted) break;
    const reason = await whyBlocked(options);
    if (reason) return blocked(reason);
    const isLast = at === ordered.length - 1;
    const copy = materialized.isLayered || isLast ? materialized : await copyForOneGate(materialized, signal);
    const record = await recordGate(gate, options, copy, idle);
    if (record.sandboxError && !signal?.aborted) return blocked(record.sandboxError);
    records.push(record);
    if (gate.required && !record.passed) break;
  }
  const aborted = signal?.aborted === true;
  const allRequiredPassed = !aborted && required.length > 0 && required.every((_, at) => records[at]?.passed);
  return {
    batchId,
    records,
    allRequiredPassed,
    idle,
    aborted,
    completionTier: tierOf(options),
  };
}

function isStrict({ requireOsSandbox }: GateBatchOptions): boolean {
  return (typeof requireOsSandbox === 'function' ? requireOsSandbox() : requireOsSandbox) === true;
}

/** A sandbox that was locked into the plan is never replaced by a weaker mode. */
async function whyBlocked(options: GateBatchOptions): Promise<string | undefined> {
  const { lockedIsolationMode: locked, probeIsolationMode = detectGateIsolationMode } = options;
  if (locked === 'host_env_only') {
    if (!isStrict(options)) return undefined;
    return 'Strict OS sandbox setting (require_os_sandbox) is enabled, blocking host_env_only gate execution.';
  }
  const detected = await probeIsolationMode();
  if (detected === locked) return undefined;
  return `Locked OS sandbox (${locked}) is unavailable at launch time (detected: ${detected}). Refusing silent downgrade.`;
}

async function recordGate(
  gate: GateSpec,
  options: GateBatchOptions,
  copy: GateCopy,
  idle: Idleness,
): Promise<GateResultRecord> {
  const { batchId, planVersion, lockedIsolationMode: mode, materialized, signal } = options;
  const cwd = resolveGateCwd(copy.snapshotDir, gate.cwdRel);
  const env = buildScrubbedGateEnv(copy.tempDir, `${batchId}-${gate.id}-${randomUUID().slice(0, 8)}`);
  env.PATH = withInstalledTools(env.PATH, copy.snapshotDir, cwd);
  Object.assign(env, await provideBrowsers(copy.tempDir, mode));
  const allowNetwork = gate.allowNetwork === true;
  if (allowNetwork) Object.assign(env, proxySettings());
  const ranAt = new Date();
  const began = performance.now();
  const run = await runGate(
    { ...gate, cwd, env, allowNetwork, copy },
    mode,
    clampGateTimeout(gate.timeoutMs),
    signal,
  );
  if (gate.required && run.signs) addIdleness(idle, gate, run.signs, { ...materialized, ...copy }, ranAt);
  return {
    id: randomUUID(),
    batchId,
    gateId: gate.id,
    gateLabel: gate.label,
    planVersion,
    isolationMode: mode,
    networkAllowed: allowNetwork,
    completionTier: tierOf(options),
    ranAt: ranAt.toISOString(),
    batchSnapshot: materialized.snapshot,
    snapshotValid: !signal?.aborted,
    exitCode: run.exitCode,
    passed: run.exitCode === 0 && !run.timedOut && !signal?.aborted,
    ...(run.timedOut && { timedOut: true }),
    ...(run.sandboxError && { sandboxError: run.sandboxError }),
    durationMs: Math.round(performance.now() - began),
    outputExcerpt: excerptOf(run, gate.executable),
  };
}

/** One test that ran is enough, whatever else had nothing to do, but not where `make` has skipped others. */
function addIdleness(
  idle: Idleness,
  gate: GateSpec,
  signs: OutputSigns,
  copy: GateBatchOptions['materialized'],
  began: Date,
): void {
  if (signs.ranTests) {
    idle.targets.push(...findSkippedTargets(signs, copy, gate.cwdRel ?? '', began));
    return;
  }
  idle.targets.push(...signs.idleTargets);
  if (signs.ranNoTest) idle.untested.push(gate.label);
  else if (looksAtNoSource(copy.snapshotDir, gate)) idle.sourceless.push(gate.label);
}

function resolveGateCwd(snapshotDir: string, cwdRel: string | undefined): string {
  if (!cwdRel) return snapshotDir;
  if (!isSafeRelativeSubpath(cwdRel)) throw new Error(`Unsafe gate cwdRel: ${cwdRel}`);
  const folder = join(realpathSync(snapshotDir), normalizeRelPath(cwdRel));
  if (existsSync(folder) && !isPathInsideOrEqual(folder, snapshotDir)) {
    throw new Error(`Gate cwdRel escapes snapshot directory: ${cwdRel}`);
  }
  return folder;
}

export function clampGateTimeout(timeoutMs?: number): number {
  return Math.min(Math.max(timeoutMs || DEFAULT_GATE_TIMEOUT_MS, MIN_GATE_TIMEOUT_MS), MAX_GATE_TIMEOUT_MS);
}

function tierOf({ lockedIsolationMode, materialized }: GateBatchOptions): CompletionTier {
  const isSealed = lockedIsolationMode !== 'host_env_only' && materialized.snapshot.dependenciesFrozen;
  return isSealed ? 'sandbox_verified' : 'host_checked';
}

function excerptOf({ output, launchError }: GateRun, executable: string): string {
  return launchError
    ? `Failed to launch gate executable "${executable}": ${launchError}`
    : stripVTControlCharacters(output).trim();
}
