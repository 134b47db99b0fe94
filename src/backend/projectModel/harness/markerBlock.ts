import { readFile } from 'node:fs/promises';
import { replaceFile } from '../../../node/replaceFile';
import { isFile } from '../../paths/fileTests';

export const HARNESS_MARKER_BEGIN = '<!-- BEGIN TORVANE HARNESS -->';
export const HARNESS_MARKER_END = '<!-- END TORVANE HARNESS -->';

export type MergeResult = 'created' | 'updated_block' | 'merged_append';

/** Puts the block between its markers into a file. Whatever else the file holds stays as it is, byte for byte. */
export async function _merge_marker_block_file(file_path: string, block_body: string): Promise<MergeResult> {
  if (!isFile(file_path)) {
    await replaceFile(file_path, wrapped(block_body.trim(), '\n'));
    return 'created';
  }
  // One letter a byte: a file in another encoding comes out as it went in.
  const existing = (await readFile(file_path)).toString('latin1');
  const { text, replaced } = merge(existing, Buffer.from(block_body.trim()).toString('latin1'));
  if (text !== existing) await replaceFile(file_path, Buffer.from(text, 'latin1'));
  return replaced ? 'updated_block' : 'merged_append';
}

/** The same for a text in memory. */
export function _merge_marker_block(existing_text: string, block_text: string): string {
  return existing_text === ''
    ? wrapped(block_text.trim(), '\n')
    : merge(existing_text, block_text.trim()).text;
}

/** Whether nobody has written anything beside the block. */
export function isOnlyMarkerBlock(text: string): boolean {
  const place = findBlock(text);
  return place !== undefined && `${text.slice(0, place.start)}${text.slice(place.end)}`.trim() === '';
}

function merge(existing: string, block: string): { text: string; replaced: boolean } {
  const lineBreak = existing.includes('\r\n') ? '\r\n' : '\n';
  const body = block.replace(/\r?\n/g, lineBreak);
  const place = findBlock(existing);
  if (place) {
    const text = existing.slice(0, place.start) + wrapped(body, lineBreak) + existing.slice(place.end);
    return { text, replaced: true };
  }
  const isSeparated = existing.endsWith(lineBreak + lineBreak);
  const gap = isSeparated ? '' : existing.endsWith(lineBreak) ? lineBreak : lineBreak + lineBreak;
  return { text: existing + gap + wrapped(body, lineBreak), replaced: false };
}

/**
 * The first end marker with a begin marker before it, and the nearest such one: when a marker has been lost, the text
 * that people wrote between the others is no part of the block.
 */
function findBlock(text: string): { start: number; end: number } | undefined {
  const firstBegin = text.indexOf(HARNESS_MARKER_BEGIN);
  const endMarker = firstBegin < 0 ? -1 : text.indexOf(HARNESS_MARKER_END, firstBegin);
  if (endMarker < 0) return undefined;
  const end = endMarker + HARNESS_MARKER_END.length;
  const lineBreak = /^\r?\n/.exec(text.slice(end, end + 2))?.[0] ?? '';
  return { start: text.lastIndexOf(HARNESS_MARKER_BEGIN, endMarker), end: end + lineBreak.length };
}

function wrapped(body: string, lineBreak: string): string {
  return [HARNESS_MARKER_BEGIN, body, HARNESS_MARKER_END, ''].join(lineBreak);
}
