import type { JsonObject, JsonValue } from '../settings/records';

/** A Markdown text without the block of facts at its beginning, its line ends made plain. */
export function stripYamlFrontmatter(text: string): string {
  return splitFrontMatter(text).body;
}

/** The facts at the beginning of a Markdown text: texts, with or without quotes, or lists of them. */
export function readFrontMatter(text: string): JsonObject {
  const entries = splitFrontMatter(text)
    .facts.join('\n')
    .split(/\n(?=[^\s-])/);
  const facts = entries.flatMap((entry) => {
    const [first = '', ...further] = entry.split('\n').map((line) => line.trim());
    const [, name, value = ''] = /^(\w+):\s*(.*)$/.exec(first) ?? [];
    return name ? [[name, readValue(value, further.filter(Boolean))]] : [];
  });
  return Object.fromEntries(facts);
}

function splitFrontMatter(text: string): { facts: string[]; body: string } {
  const plain = text.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n');
  const lines = plain.startsWith('---\n') ? plain.split('\n') : [];
  const end = lines.findIndex((line, index) => index > 0 && line.trim() === '---');
  if (end < 0) return { facts: [], body: plain };
  const body = lines
    .slice(end + 1)
    .join('\n')
    .replace(/^\n+/, '');
  return { facts: lines.slice(1, end), body };
}

function readValue(first: string, further: string[]): JsonValue {
  if (first === '' && further[0]?.startsWith('- ')) {
    return further.filter((line) => line.startsWith('- ')).map((line) => unquoted(line.slice(2).trim()));
  }
  if (/^[>|][+-]?$/.test(first)) return further.join(' ');
  const text = [first, ...further].join(' ').trim();
  if (!text.startsWith('[') || !text.endsWith(']')) return unquoted(text);
  const items = text.slice(1, -1).match(/"(?:[^"\\]|\\.)*"|'[^']*'|[^,\s][^,]*/g) ?? [];
  return items.map((item) => unquoted(item.trim()));
}

/** Anything without quotes, also a number such as a version, is meant as it is written. */
function unquoted(text: string): string {
  if (/^'.*'$/.test(text)) return text.slice(1, -1).replaceAll("''", "'");
  try {
    return text.startsWith('"') ? JSON.parse(text) : text;
  } catch {
    return text;
  }
}
