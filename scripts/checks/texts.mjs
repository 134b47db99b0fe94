// Fails when code names a text that no catalogue has, when the catalogues differ in keys or placeholders, and when
// a feature lacks one of its texts whose names are fixed.
import { readdirSync, readFileSync } from 'node:fs';

const root = new URL('../../', import.meta.url);
const locales = 'src/shared/language/locales/';
const english = messagesOf('en.json');
const chinese = messagesOf('zh-TW.json');
/**
 * Reads `english`, so it has to come after the catalogues are loaded.
 */
const keysOfText = hashKeysByText();
/**
 * The first parts of all keys, as "ui" in "ui.…". They tell a key from other dotted strings, such
 * as a file name.
 */
const families = new Set(Object.keys(english).map((key) => key.split('.')[0]));

const problems = [...differences(), ...incompleteFeatures(), ...sources().flatMap(missingTexts)];
for (const problem of problems) console.error(problem);
if (problems.length > 0) {
  console.error('Texts are added with scripts/text.mjs; docs/texts.md says how.');
  process.exit(1);
}

function messagesOf(file) {
  return JSON.parse(readFileSync(new URL(locales + file, root), 'utf8')).messages;
}

/**
 * Goes through the keys of both catalogues, so a key that only one of them has is found too. A
 * text of mere spaces counts as missing.
 */
function* differences() {
  for (const key of new Set([...Object.keys(english), ...Object.keys(chinese)])) {
    const [en, zh] = [english[key], chinese[key]];
    if (!en?.trim() || !zh?.trim()) yield `${key} has no text in ${en?.trim() ? 'Chinese' : 'English'}`;
    else if (placeholders(en) !== placeholders(zh)) yield `${key} has other placeholders in Chinese`;
  }
}

function* incompleteFeatures() {
  const list = readFileSync(new URL('textNames.txt', import.meta.url), 'utf8');
  // Lines that begin with # are dropped, and a line indented by two spaces continues the one
  // before it.
  const features = list.replace(/^#.*$/gm, '').replaceAll('\n  ', ' ').split('\n').filter(Boolean);
  for (const feature of features) {
    const [start, ...ends] = feature.split(' ');
    const missing = ends.map((end) => start + end).filter((key) => !Object.hasOwn(english, key));
    // A line "a.b. x y" stands for the keys a.b.x and a.b.y. If only one exists, the other is
    // reported; if neither does, the feature passes.
    if (missing.length < ends.length)
      yield* missing.map((key) => `${key} has no text, unlike its neighbours`);
  }
}

/**
 * Sorted and without repeats, so a translation may reorder them: "{b} of {a}, {b}" gives
 * "{a},{b}".
 */
function placeholders(text) {
  return [...new Set(text.match(/\{[A-Za-z]\w*\}/g))].sort().join();
}

function sources() {
  return readdirSync(new URL('src/', root), { recursive: true })
    .map((name) => `src/${name.replaceAll('\\', '/')}`)
    .filter(
      (name) => /\.(tsx?|json)$/.test(name) && !/\.test\.tsx?$/.test(name) && !name.startsWith(locales),
    );
}

/**
 * One text can stand under several hashed keys. All are kept, because a call that says such a text
 * must then name its key.
 */
function hashKeysByText() {
  const keys = new Map();
  for (const [key, text] of Object.entries(english)) {
    if (/^ui\.[0-9a-f]{12}$/.test(key)) keys.set(text, [...(keys.get(text) ?? []), key]);
  }
  return keys;
}

function missingTexts(file) {
  const code = readFileSync(new URL(file, root), 'utf8');
  const missingKeys = [...namedKeys(code)]
    .filter(({ key }) => !isKnown(key))
    .map(({ key, at }) => ({ at, problem: `names the missing text ${key}` }));
  // The line number is one more than the count of line breaks before the place found.
  return [...missingKeys, ...unclearTexts(code)].map(
    ({ at, problem }) => `${file}:${code.slice(0, at).split('\n').length} ${problem}`,
  );
}

function* unclearTexts(code) {
  // The lookbehind passes over methods of the same name and the functions' own definitions. The
  // third argument, if there is one, is the key.
  for (const call of code.matchAll(/(?<![\w$.]|function )(?:say|uiText)\(/g)) {
    const [first, , key] = argumentsAt(code, call.index + call[0].length);
    const problem = unclearText(literal(first), literal(key));
    if (problem) yield { at: call.index, problem };
  }
  for (const call of code.matchAll(/(?<![\w$])(?:t|uiMessage)\(\s*'(ui\.[0-9a-f]{12})'/g)) {
    yield { at: call.index, problem: `hides its text: write say(${JSON.stringify(english[call[1]])})` };
  }
}

function unclearText(text, key) {
  // Variables, joined strings and templates come as undefined, for `literal` reads only one quoted
  // string.
  if (text === undefined) return 'must say one plain text, so that it can be found';
  const keys = keysOfText.get(text) ?? [];
  if (keys.length === 0) {
    return `says a text that no catalogue has:\n  node scripts/text.mjs '${text.replaceAll("'", "'\\''")}' '<繁體中文>'`;
  }
  // Without a key the text must belong to exactly one; with a key, that key must be among those of
  // the text.
  const isClear = key === undefined ? keys.length === 1 : keys.includes(key);
  return isClear ? '' : `must name the key of its text: ${keys.join(' or ')}`;
}

/** The value of a text in quotes; nothing for other code. */
function literal(code = '') {
  const [, , text] = /^(['"])((?:\\.|(?!\1).)*)\1$/.exec(code) ?? [];
  // JSON knows no \' and needs \" for a bare double quote; other escapes pass unchanged. So 'It\'s
  // "on"' is parsed from "It's \"on\"".
  const forJson = { "\\'": "'", '"': '\\"' };
  return text && JSON.parse(`"${text.replace(/\\.|"/g, (found) => forJson[found] ?? found)}"`);
}

function* namedKeys(code) {
  for (const call of code.matchAll(/(?<![\w$])(?:t|menuT|uiMessage|translate)\(/g)) {
    const at = call.index + call[0].length;
    // Searches only the first argument, but all of it: t(on ? 'a.on' : 'a.off') yields both keys.
    for (const [, , key] of argumentsAt(code, at)[0].matchAll(/(['"`])([\w-]+\.[^'"`\s]*)\1/g)) {
      yield { key, at };
    }
  }
  // Finds members such as titleKey: 'a.b', and quoted names in JSON too. Their values may be
  // something other than texts, hence the look at `families`.
  for (const member of code.matchAll(/(?:\bkey|Key)"?\s*[:=]\s*\{?\s*(['"`])([\w-]+\.[^'"`\s]*)\1/g)) {
    if (families.has(member[2].split('.')[0])) yield { key: member[2], at: member.index };
  }
  for (const hash of code.matchAll(/(['"`])(ui\.[0-9a-f]{12})\1/g)) yield { key: hash[2], at: hash.index };
}

/** The code of each argument of the call whose bracket opens before `start`. */
function argumentsAt(code, start) {
  const found = [];
  // A whole string matches as one sign, so commas and brackets inside it are not counted. matchAll
  // begins at the lastIndex set here.
  const signs = /(['"`])(?:\\.|(?!\1).)*\1|[([{}\]),]/g;
  signs.lastIndex = start;
  let [depth, from] = [0, start];
  for (const { 0: sign, index } of code.matchAll(signs)) {
    // Only signs outside inner brackets divide: after the bracket of say('a, b', f(x, y), 'k')
    // this finds 'a, b', then f(x, y), then 'k'.
    if (depth === 0 && ',)'.includes(sign)) {
      found.push(
        code
          .slice(from, index)
          .replace(/^\s*\/\/.*$/gm, '')
          .trim(),
      );
      if (sign === ')') break;
      from = index + 1;
    } else if ('([{'.includes(sign)) depth += 1;
    else if (')]}'.includes(sign)) depth -= 1;
  }
  return found;
}

/** A key that is put together while the program runs is known when some text fits it. */
function isKnown(key) {
  if (!key.includes('${')) return Object.hasOwn(english, key);
  // Each ${…} may stand for one or more word characters, dots or hyphens: `a.${kind}.title` fits
  // a.b.title and a.b.c.title, but not a.title. The fixed pieces are escaped so that their dots
  // match only dots.
  const pattern = key.split(/\$\{[^}]*\}/).map(RegExp.escape ?? ((part) => part.replaceAll('.', '\\.')));
  const fitting = new RegExp(`^${pattern.join('[\\w.-]+')}$`);
  return Object.keys(english).some((name) => fitting.test(name));
}
