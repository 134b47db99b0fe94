/*
 * Questions a program on a loopback port over HTTP: whether it serves this root, lets the windows
 * in, which persona its projects suit, and whether it accepts a shutdown. All requests go through
 * exchange under a time limit, and a failed connection or a timeout becomes false or undefined
 * instead of an error. BackendProcess asks for the match first, without credentials, and sends the
 * token only to a port that passed.
 */
import { realpathSync } from 'node:fs';
import { type IncomingHttpHeaders, type OutgoingHttpHeaders, request } from 'node:http';
import { text } from 'node:stream/consumers';
import { isJsonObject, parseJsonObject } from '../../../shared/jsonValues';
import type { WorkbenchPersona } from '../../../shared/persona';
import { isHostExecutionTarget } from '../../../shared/projects/projectTarget';

const PROBE_LIMIT_MS = 600;
const ROOT_FACTS = '/api/apps/gui-preview-meta';

/** What a window page sends along with each of its requests. */
export interface WindowCredentials {
  token: string;
  origin: string;
}

/** Whether a backend for this resources root answers at the port. It learns nothing from being asked. */
export async function checkBackendMatchesWorkspace(port: number, expectedRoot: string): Promise<boolean> {
  const answer = await askBackend(port, ROOT_FACTS);
  // Either header is enough; Node gives header names in lower case, so they are looked up that
  // way.
  if (!answer || !('x-kest-backend' in answer.headers || 'access-control-allow-origin' in answer.headers)) {
    return false;
  }
  const facts = parseJsonObject(answer.body);
  return facts?.ok === true && samePath(facts.project_dir, expectedRoot);
}

/** Whether a backend that matches also lets the windows in. Another run's backend refuses this run's token. */
export async function admitsWindows(port: number, { token, origin }: WindowCredentials): Promise<boolean> {
  // A 403 makes askBackend answer undefined, which is how a refusal shows here.
  return (await askBackend(port, ROOT_FACTS, { 'X-Kest-Local-Token': token, Origin: origin })) !== undefined;
}

/** The persona that suits the known projects; none without projects or without an answer. */
export async function detectPersonaFromBackendProjects(port: number): Promise<WorkbenchPersona | undefined> {
  const answer = await askBackend(port, '/api/projects');
  const projects = answer && parseJsonObject(answer.body)?.projects;
  // The empty list has to leave here, because every() is true for it and would choose
  // kest-desktop.
  if (!Array.isArray(projects) || projects.length === 0) return undefined;
  // One project that is not an object, or does not run on the host, is enough for kest-arm.
  return projects.every((project) => isJsonObject(project) && isHostExecutionTarget(project))
    ? 'kest-desktop'
    : 'kest-arm';
}

/** Answers whether the backend accepted. */
export async function postBackendShutdownRequest(
  port: number,
  path: string,
  headers: OutgoingHttpHeaders,
  limitMs: number,
): Promise<boolean> {
  const all = { 'Content-Length': 0, Connection: 'close', ...headers };
  const answer = await exchange({ port, path, method: 'POST', headers: all }, limitMs).catch(() => undefined);
  // Any status from 200 to 299 counts as accepted, whereas askBackend takes 200 alone.
  return answer !== undefined && answer.status >= 200 && answer.status < 300;
}

async function askBackend(port: number, path: string, headers: OutgoingHttpHeaders = {}) {
  const answer = await exchange({ port, path, headers }, PROBE_LIMIT_MS).catch(() => undefined);
  return answer?.status === 200 ? answer : undefined;
}

interface Exchange {
  port: number;
  path: string;
  method?: string;
  headers: OutgoingHttpHeaders;
}

function exchange(
  options: Exchange,
  limitMs: number,
): Promise<{ status: number; headers: IncomingHttpHeaders; body: string }> {
  return new Promise((resolve, reject) => {
    const signal = AbortSignal.timeout(limitMs);
    // The signal stays in force while the body is read, so a program that sends headers and then
    // stalls is cut off too. Without a shared agent, no connection is kept for a later request.
    const call = request({ host: '127.0.0.1', agent: false, signal, ...options }, (response) => {
      const { statusCode: status = 0, headers } = response;
      text(response).then((body) => resolve({ status, headers, body }), reject);
    });
    call.on('error', reject);
    call.end();
  });
}

function samePath(reported: unknown, expected: string): boolean {
  try {
    // Resolving both sides lets a path through a symbolic link match its target; a path that does
    // not exist throws and counts as different.
    return typeof reported === 'string' && realpathSync(reported) === realpathSync(expected);
  } catch {
    return false;
  }
}
