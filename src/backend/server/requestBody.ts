import type { IncomingMessage } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import type { JsonObject, JsonValue } from '../../shared/settings/records';

export const MAX_STUDIO_JSON_BODY_BYTES = 4 * 1024 * 1024;

/** A request that is refused with its own HTTP status. */
export class RequestError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** The client went away before its body was complete: nobody waits for an answer, and nothing may be done. */
export class RequestAborted extends Error {}

/** The record that a POST carries; an empty one when the body is empty or is no record. */
export async function readBodyJson(
  request: IncomingMessage,
  limit = MAX_STUDIO_JSON_BODY_BYTES,
): Promise<JsonObject> {
  const text = (await readBody(request, limit)).toString('utf8');
  if (text === '') return {};
  const value = parse(text);
  return value !== null && typeof value === 'object' && !Array.isArray(value) ? value : {};
}

/** Takes and drops what a client still sends, for a moment: a connection closed earlier could lose it the answer. */
export async function drain(request: IncomingMessage): Promise<void> {
  request.resume();
  const ended = new Promise((resolve) => request.once('end', resolve).once('close', resolve));
  await Promise.race([ended, wait(2000, undefined, { ref: false })]);
}

function readBody(request: IncomingMessage, limit: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = [];
    let size = 0;
    const collect = (chunk: Buffer) => {
      size += chunk.length;
      chunks.push(chunk);
      if (size <= limit) return;
      request.off('data', collect).pause();
      reject(new RequestError(413, 'Request payload too large'));
    };
    request.on('data', collect);
    request.once('end', () => resolve(Buffer.concat(chunks)));
    const breakOff = () => reject(new RequestAborted('The request ended before its body was complete'));
    request.once('close', breakOff).once('error', breakOff);
  });
}

function parse(text: string): JsonValue {
  try {
    return JSON.parse(text);
  } catch {
    throw new RequestError(400, 'Malformed JSON request body');
  }
}
