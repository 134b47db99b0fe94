// Adds a text to both catalogues and prints its key:
//   node scripts/text.mjs "English text" "繁體中文" [key]
// Several at once, one JSON line each, from standard input: node scripts/text.mjs < lines
//   {"en": "…", "zh": "…", "key": "…"}          (key may be left out)
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, rmdirSync, writeFileSync } from 'node:fs';

const folder = new URL('../src/shared/language/locales/', import.meta.url);
const lock = new URL('.lock', folder);

const [en, zh, key] = process.argv.slice(2);
const texts = en
  ? [{ en, zh, key }]
  : readFileSync(0, 'utf8')
      .split('\n')
      .filter((line) => line.trim())
      .map((line) => JSON.parse(line));

for (const text of texts) {
  if (!text.en || !text.zh) throw new Error(`Both languages are needed: ${JSON.stringify(text)}`);
  text.key ??= `ui.${createHash('sha256').update(text.en).digest('hex').slice(0, 12)}`;
}

await withLock(() => {
  for (const [file, language] of [
    ['en.json', 'en'],
    ['zh-TW.json', 'zh'],
  ]) {
    const path = new URL(file, folder);
    const catalogue = JSON.parse(readFileSync(path, 'utf8'));
    for (const text of texts) catalogue[text.key] = text[language];
    const sorted = Object.fromEntries(Object.entries(catalogue).sort(([a], [b]) => (a < b ? -1 : 1)));
    const temporary = new URL(`${file}.tmp`, folder);
    writeFileSync(temporary, `${JSON.stringify(sorted, null, 2)}\n`);
    renameSync(temporary, path);
  }
});
for (const text of texts) console.log(text.key);

async function withLock(work) {
  for (let tries = 0; ; tries += 1) {
    try {
      mkdirSync(lock);
      break;
    } catch (error) {
      if (error.code !== 'EEXIST' || tries > 200) throw error;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }
  try {
    work();
  } finally {
    rmdirSync(lock);
  }
}
