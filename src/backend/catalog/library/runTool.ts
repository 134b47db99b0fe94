import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runCommand } from '../../../node/process/runCommand';
import { findShippedTool } from '../../../node/shippedTool';
import { isJsonObject } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { backendState } from '../../context';

/** What a run of the tool has printed. Its `ok` decides; a failure has `status`, `error_code` and `error`. */
export type DocToolAnswer = JsonObject;

const LIMIT_S = 30;
const LONG_LIMIT_S = 120;
const LONG_COMMANDS = ['import', 'verify', 'seed', 'validate'];
const MAX_OUTPUT_BYTES = 32 * 1024 * 1024;

/** A backend that was started in an agent's terminal must not ask as that agent. */
const TERMINAL_VARIABLES = [
  ...['DOC_LIB_URL', 'BACKEND_URL', 'CLI_AGENT_MODE'],
  ...['PERSONA', 'BOARD_ID', 'PROJECT_TYPE', 'STACKS', 'MODULES'],
].flatMap((name) => [`KEST_${name}`, `VARNET_${name}`]);

/** Runs "kestcli doc" with these words. Never fails: every outcome is an answer. */
export async function runKestCliDoc(words: string[], input?: JsonObject): Promise<DocToolAnswer> {
  const tool = resolveKestCliBinary();
  if (!tool) {
    return failure(
      'kestcli_missing',
      'Static Go kestcli binary not found in out/cli/. "npm run build" makes it.',
    );
  }
  const written = { stdout: 0, stderr: 0 };
  const { rc, stdout, stderr, signal, timedOut } = await runCommand(
    [process.execPath, tool, 'doc', ...words],
    {
      timeout: LONG_COMMANDS.includes(words[0] ?? '') ? LONG_LIMIT_S : LIMIT_S,
      input: input && JSON.stringify(input),
      env: {
        ...process.env,
        ...Object.fromEntries(TERMINAL_VARIABLES.map((name) => [name, ''])),
        KEST_DATA_DIR: backendState.DATA_DIR,
        KEST_REPO_ROOT: backendState.ROOT,
      },
      onOutput: (chunk, stream) => {
        written[stream] += chunk.length;
      },
    },
  );
  const wasNotStarted = stderr !== '' && written.stderr === 0;
  const saidTooMuch = Math.max(written.stdout, written.stderr) > MAX_OUTPUT_BYTES;
  if (timedOut || wasNotStarted || saidTooMuch) return failure('kestcli_exec_failed', stderr);
  const output = stdout || stderr;
  const error = output.slice(0, 400) || `kestcli exited with code ${signal ? null : rc}`;
  return parse(output) ?? failure('kestcli_invalid_json', error);
}

/** Among the resources, or beside the running program. Never in the working folder, which may be a project. */
function resolveKestCliBinary(): string | undefined {
  return (
    findShippedTool(backendState.ROOT) ?? findShippedTool(join(fileURLToPath(import.meta.url), '../../..'))
  );
}

function parse(output: string): DocToolAnswer | undefined {
  try {
    const answer: JsonValue = JSON.parse(output);
    return isJsonObject(answer) ? answer : undefined;
  } catch {
    return undefined;
  }
}

function failure(error_code: string, error: string): DocToolAnswer {
  return { ok: false, status: 500, error_code, error, retryable: false };
}
