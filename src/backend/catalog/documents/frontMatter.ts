import type { JsonObject, JsonValue } from '../../../shared/settings/records';

/** A Markdown text without the block of facts at its beginning, its line ends made plain. */
export function stripYamlFrontmatter(text: string): string {
  return splitFrontMatter(text).body;
}

/** The facts at the beginning of a Markdown text: plain words, words in quotes, or lists of them. */
export function readFrontMatter(text: string): JsonObject {
  const facts = splitFrontMatter(text).facts.flatMap((line) => {
    const [, name, value = ''] = /^(\w+):\s*(.*)$/.exec(line.trimEnd()) ?? [];
    return name ? [[name, readValue(value)]] : [];
  });
  return Object.fromEntries(facts);
}

function splitFrontMatter(text: string): { facts: string[]; body: string } {
  const plain = text.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n');
  const lines = plain.split('\n');
  const end = lines.findIndex((line, index) => index > 0 && line.trim() === '---');
  if (lines[0] !== '---' || end < 0) return { facts: [], body: plain };
  const body = lines
    .slice(end + 1)
    .join('\n')
    .replace(/^\n+/, '');
  return { facts: lines.slice(1, end), body };
}

function readValue(text: string): JsonValue {
  // Anything else, also a number such as a version, is meant as it is written.
  if (!/^["[]/.test(text)) return text;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
