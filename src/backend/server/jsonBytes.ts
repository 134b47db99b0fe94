import { isPlainObject } from '../../shared/settings/plainObjects';

/** The JSON of an answer. Long lists are encoded item by item: one string of 100 KB takes five times as long. */
export function jsonBytes(answer: unknown): Buffer {
  if (!isPlainObject(answer)) return Buffer.from(JSON.stringify(answer));
  const members = Object.entries(answer).filter(([, value]) => JSON_TYPES.has(typeof value));
  const pieces = members.flatMap(([name, value], index) => [
    `${index > 0 ? ',' : '{'}${JSON.stringify(name)}:`,
    ...(Array.isArray(value) ? listPieces(value) : [JSON.stringify(value)]),
  ]);
  return Buffer.concat([...pieces, members.length > 0 ? '}' : '{}'].map((piece) => Buffer.from(piece)));
}

const JSON_TYPES: ReadonlySet<string> = new Set(['string', 'number', 'boolean', 'object']);

function listPieces(list: readonly unknown[]): string[] {
  const items = list.map((item, index) => (index > 0 ? ',' : '') + (JSON.stringify(item) ?? 'null'));
  return ['[', ...items, ']'];
}
