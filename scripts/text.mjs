// Adds a text to both catalogues and prints its key:
//   node scripts/text.mjs "English text" "繁體中文" [key]
// Several at once, one JSON line each, from standard input: node scripts/text.mjs < lines
//   {"en": "…", "zh": "…", "key": "…"}          (key may be left out)
// An existing text changes only when its key is given. Texts that nothing uses any more go with
//   node scripts/text.mjs --remove key …
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, rmdirSync, writeFileSync } from 'node:fs';

const folder = new URL('../src/shared/language/locales/', import.meta.url);
const lock = new URL('.lock', folder);

const [en, zh, key] = process.argv.slice(2);
if (en === '--remove') {
  const keys = process.argv.slice(3);
  await changeBoth((messages) => {
    for (const key of keys) delete messages[key];
  });
} else {
  const texts = (en ? [{ en, zh, key }] : linesOfInput()).map(checked);
  await changeBoth((messages, language) => {
    for (const text of texts) {
      if (language === 'en' && !text.replace) text.key = hashKeyOf(text.en, messages) ?? text.key;
      if (text.replace || !Object.hasOwn(messages, text.key)) messages[text.key] = text[language];
    }
  });
  for (const text of texts) console.log(text.key);
}

function linesOfInput() {
  return readFileSync(0, 'utf8')
    .split('\n')
    .filter((line) => line.trim())
    .map((line) => JSON.parse(line));
}

function checked(text) {
  if (!text.en?.trim() || !text.zh?.trim()) {
    throw new Error(`Both languages are needed: ${JSON.stringify(text)}`);
  }
  if (placeholders(text.en) !== placeholders(text.zh)) {
    throw new Error(`The placeholders differ: ${JSON.stringify(text)}`);
  }
  const hash = createHash('sha256').update(text.en).digest('hex').slice(0, 12);
  return { ...text, key: text.key ?? `ui.${hash}`, replace: text.key !== undefined };
}

/** A text that was edited since its key was made is there already, under the hash of its earlier words. */
function hashKeyOf(text, messages) {
  return Object.keys(messages).find((key) => key.startsWith('ui.') && messages[key] === text);
}

function placeholders(text) {
  return [...new Set(text.match(/\{[A-Za-z]\w*\}/g))].sort().join();
}

function changeBoth(change) {
  return withLock(() => {
    changeCatalogue('en.json', (messages) => change(messages, 'en'));
    changeCatalogue('zh-TW.json', (messages) => change(messages, 'zh'));
  });
}

function changeCatalogue(file, change) {
  const path = new URL(file, folder);
  const pack = JSON.parse(readFileSync(path, 'utf8'));
  change(pack.messages);
  pack.messages = Object.fromEntries(Object.entries(pack.messages).sort(([a], [b]) => (a < b ? -1 : 1)));
  const temporary = new URL(`${file}.tmp`, folder);
  writeFileSync(temporary, `${JSON.stringify(pack, null, 2)}\n`);
  renameSync(temporary, path);
}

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
