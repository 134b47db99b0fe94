import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  utimesSync,
} from 'node:fs';
import { join } from 'node:path';
import { readIfThere } from '../../../node/readIfThere';
import { replaceFileSync } from '../../../node/replaceFile';
import { findShippedTool, TOOL_NAME } from '../../../node/shippedTool';
import type { WorkbenchPersona } from '../../../shared/persona';
import { type ProjectDocContext, resolveProjectDocContext } from './projectDocContext';

export interface CompanionInput {
  cwd: string;
  persona?: WorkbenchPersona;
  backendUrl: string;
  dataDir: string;
  /** The application's root folder. */
  repoRoot: string;
  /** False for a plain shell. */
  agentMode: boolean;
}

const FORMER_FILES = ['kestcli-runner.cjs'];
/** Windows runs no script without an ending. */
const WINDOWS_STARTER = {
  name: `${TOOL_NAME}.cmd`,
  text: `@"${process.execPath}" "%~dp0${TOOL_NAME}" %*\r\n`,
};

/** Gives every terminal the companion tool, and tells it what project the terminal works in. */
export class KestCliBridge {
  private readonly target: string;
  private hasReportedMissing = false;

  constructor(private readonly folder: string) {
    this.target = join(folder, TOOL_NAME);
  }

  /** Answers the folder for PATH and the variables of a new terminal. */
  prepareSessionEnv(input: CompanionInput): { binDir: string; env: Record<string, string> } {
    const binDir = this.ensureBinaryOnDisk(input.repoRoot);
    return { binDir, env: companionEnvironment(input, resolveProjectDocContext(input.cwd, input.persona)) };
  }

  ensureBinaryOnDisk(appRoot: string): string {
    try {
      mkdirSync(this.folder, { recursive: true, mode: 0o700 });
      for (const name of FORMER_FILES) rmSync(join(this.folder, name), { force: true });
      stageStarter(this.folder);
      // Only below the application's root: a project could fill any other folder.
      const shipped = findShippedTool(appRoot);
      if (shipped) copyBinaryIfChanged(shipped, this.target);
      else this.reportMissing();
    } catch (error) {
      console.error('[KestCliBridge] Failed to stage kestcli binary:', error);
    }
    return this.folder;
  }

  private reportMissing(): void {
    if (this.hasReportedMissing) return;
    this.hasReportedMissing = true;
    console.warn('[KestCliBridge] No kestcli in out/cli/: terminals start without the companion tool.');
  }
}

function stageStarter(folder: string): void {
  const path = join(folder, WINDOWS_STARTER.name);
  if (process.platform !== 'win32') rmSync(path, { force: true });
  else if (readIfThere(path) !== WINDOWS_STARTER.text) replaceFileSync(path, WINDOWS_STARTER.text);
}

/** A terminal that starts the tool right now finds the old file or the new one, never a part. */
function copyBinaryIfChanged(source: string, target: string): void {
  const shipped = statSync(source);
  const staged = fileStatus(target);
  const isWindows = process.platform === 'win32';
  if (staged?.isFile() && staged.size === shipped.size && isSameTime(staged, shipped)) {
    if (!isWindows && (staged.mode & 0o777) !== 0o755) chmodSync(target, 0o755);
    return;
  }
  const temporary = `${target}.tmp.${process.pid}`;
  copyFileSync(source, temporary);
  if (!isWindows) chmodSync(temporary, 0o755);
  utimesSync(temporary, shipped.atimeMs / 1000, shipped.mtimeMs / 1000);
  renameSync(temporary, target);
}

// Setting a time loses what lies below the microsecond.
const isSameTime = (a: Stats, b: Stats) => Math.abs(a.mtimeMs - b.mtimeMs) < 1;

function fileStatus(path: string): Stats | undefined {
  try {
    return existsSync(path) ? statSync(path) : undefined;
  } catch {
    return undefined;
  }
}

function companionEnvironment(input: CompanionInput, context: ProjectDocContext): Record<string, string> {
  const backendUrl = input.backendUrl.replace(/\/+$/, '');
  const values = {
    KEST_CLI_AGENT_MODE: input.agentMode ? '1' : '0',
    KEST_BACKEND_URL: backendUrl,
    KEST_DOC_LIB_URL: `${backendUrl}/api/doc-library`,
    KEST_DATA_DIR: input.dataDir,
    KEST_REPO_ROOT: input.repoRoot,
    KEST_PERSONA: context.persona,
    KEST_PROJECT_TYPE: context.projectType,
    KEST_BOARD_ID: context.boardId,
    KEST_STACKS: context.stacks.join(','),
    KEST_MODULES: context.modules.join(','),
  };
  return Object.fromEntries(
    Object.entries(values).flatMap(([name, value]) => (value ? [[name, value]] : [])),
  );
}
