/*
 * Tests how a language manager picks texts, accepts imported packs and keeps both choice and packs
 * in storage. Most cases use a two-message English baseline and one built-in Chinese pack.
 * Managers that share a storage object stand for windows: a choice made in one becomes active in a
 * manager created later, while useParentPack switches the active pack at once and stores nothing.
 */
import { describe, expect, it } from 'vitest';
import { openLanguages } from '.';
import { english, traditionalChinese } from './catalogues';
import { createLanguageManager, MAX_PACK_BYTES } from './languageManager';
import type { LanguagePack } from './messages';
import { LEGACY_STORAGE_KEY, STORAGE_KEY } from './storedLanguages';

const baseline: LanguagePack = {
  version: 1,
  locale: 'en',
  name: 'English',
  messages: { greet: 'Hello {name}, {count} left', bye: 'Bye' },
};
const chinese: LanguagePack = { version: 1, locale: 'zh-TW', name: '繁體中文', messages: { bye: '再見' } };

/**
 * The members of `more` are spread last and so replace the valid ones. Passing undefined for the
 * messages brings back the default text.
 */
function pack(locale: string, messages: Record<string, unknown> = { bye: `${locale} bye` }, more = {}) {
  return JSON.stringify({ version: 1, locale, name: locale, messages, ...more });
}

/**
 * Returns null for an absent key, as Web Storage does.
 */
function storageOf(texts: Record<string, string> = {}) {
  const stored = new Map(Object.entries(texts));
  return {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
  };
}

const start = (storage?: ReturnType<typeof storageOf>) => createLanguageManager(baseline, storage, [chinese]);
const locales = (manager: ReturnType<typeof start>) => manager.packs.map(({ locale }) => locale);

describe('texts', () => {
  it('come from the chosen language at the next start, and from English where it has none', () => {
    const storage = storageOf();
    const first = start(storage);
    first.select('zh-TW');
    // The active pack is fixed when the manager is created, so the old text stays although the
    // selection has changed.
    expect([first.t('bye'), first.selected]).toEqual(['Bye', 'zh-TW']);

    const next = start(storage);
    expect(next.t('bye')).toBe('再見');
    // Chinese lacks "greet", so English serves. A filled-in value is not searched for placeholders
    // again, and a placeholder without a value stays as written.
    expect(next.t('greet', { name: '{count}' })).toBe('Hello {count}, {count} left');
    expect(() => next.t('toString')).toThrow('Unknown language key: toString');
  });

  it('are English where the browser keeps its storage from the page', () => {
    const manager = openLanguages(() => {
      throw new Error('Access is denied');
    });
    // A storage that cannot be reached is treated as none, which differs from an unusable record
    // and gives no warning.
    expect([manager.selected, manager.warning]).toEqual(['en', '']);
  });

  it('follow the window that hosts the page', () => {
    const manager = start();
    manager.useParentPack(chinese);
    // Validation throws before the active pack is assigned, so the Chinese pack stays in use.
    expect(() => manager.useParentPack({ ...chinese, messages: {} })).toThrow('emptyPack');
    expect(manager.t('bye')).toBe('再見');
    manager.useParentPack(baseline);
    expect(manager.t('bye')).toBe('Bye');
  });
});

describe('imported packs', () => {
  // The oversized pack is valid JSON padded with blanks, so only its size can refuse it. It is one
  // byte over the limit; a pack of exactly the limit is imported in the next test.
  it.each([
    ['invalidPack', 'no JSON'],
    ['invalidPack', pack('EN')],
    ['invalidPack', pack('fr', undefined, { version: '1' })],
    ['invalidPack', pack('fr', undefined, { name: `fr${' '.repeat(99)}` })],
    ['invalidPack', pack('de-de-de')],
    ['unknownKey', pack('fr', { bye: 'Salut', constructor: 'x' })],
    ['invalidMessage', pack('fr', { bye: '  ' })],
    ['invalidMessage', pack('fr', { bye: 'x'.repeat(20_001) })],
    ['invalidPlaceholders', pack('fr', { greet: 'Bonjour {name}' })],
    ['emptyPack', pack('fr', {})],
    ['packTooLarge', pack('fr').padEnd(MAX_PACK_BYTES + 1)],
  ])('are refused: %s', (code, raw) => {
    expect(() => start(storageOf()).importPack(raw)).toThrow(code);
  });

  it('take the place of the built-in pack of their locale until they are removed', () => {
    const storage = storageOf();
    const manager = start(storage);
    // The locale comes back in its canonical case, which the exact comparison with the built-in
    // pack needs. Placeholders may be reordered and repeated.
    expect(manager.importPack(pack('zh-tw', { greet: '{count} {name} {count}' })).locale).toBe('zh-TW');
    manager.importPack(pack('fr').padEnd(MAX_PACK_BYTES));
    manager.select('zh-TW');
    expect(start(storage).t('greet', { name: 'A', count: 2 })).toBe('2 A 2');

    manager.remove('zh-TW');
    // The built-in pack reappears under the same locale, so the selection still holds. French has
    // no built-in pack to fall back on, so removing it below returns the selection to English.
    expect([locales(manager), manager.selected]).toEqual([['en', 'zh-TW', 'fr'], 'zh-TW']);
    manager.select('fr');
    manager.remove('fr');
    expect([locales(manager), manager.selected]).toEqual([['en', 'zh-TW'], 'en']);
  });

  it('number 30 at most, of which each can be replaced', () => {
    const manager = start(storageOf());
    const names = Array.from({ length: 30 }, (_, index) => `fr-x-n${index}`);
    for (const locale of names) manager.importPack(pack(locale));
    expect(() => manager.importPack(pack('it'))).toThrow('tooManyPacks');
    // The old pack of the locale is taken out before the count, so a replacement still fits. The
    // 32 packs are the 30 imported ones, English and Chinese.
    manager.importPack(pack('fr-x-n3'));
    expect(manager.packs).toHaveLength(32);
  });

  it('cannot be kept without a storage', () => {
    const manager = start();
    expect(() => manager.importPack(pack('fr'))).toThrow('storageUnavailable');
    // The manager's own record changes only after a successful write, so the failed import leaves
    // nothing to remove.
    expect([manager.warning, manager.canRemove('fr')]).toEqual(['', false]);
  });
});

describe('the stored record', () => {
  it('keeps what another window stored in the meantime', () => {
    const storage = storageOf();
    // Both managers exist before either writes. Each change reads the stored record again first;
    // otherwise the second import would overwrite the first, and "it" could not be selected here.
    const [one, other] = [start(storage), start(storage)];
    one.importPack(pack('fr'));
    other.importPack(pack('it'));
    one.select('it');
    expect([locales(start(storage)), start(storage).t('bye')]).toEqual([
      ['en', 'zh-TW', 'fr', 'it'],
      'it bye',
    ]);
  });

  it('loses only the texts that an update left behind', () => {
    // Only "bye" survives: "gone" is no baseline key, and "greet" has other placeholders than the
    // English text. The Italian pack is left without messages and drops out.
    const outdated = JSON.parse(pack('fr', { bye: 'Salut', gone: 'Parti', greet: '{old}' }));
    const emptied = JSON.parse(pack('it', { gone: 'Andato' }));
    const storage = storageOf({
      [LEGACY_STORAGE_KEY]: JSON.stringify({ selected: 'fr', packs: [emptied, outdated] }),
    });
    const manager = start(storage);
    expect([manager.t('bye'), manager.t('greet', {})]).toEqual(['Salut', baseline.messages.greet]);
    expect([manager.warning, locales(manager)]).toEqual(['', ['en', 'zh-TW', 'fr']]);
  });

  // Broken JSON, a record without packs, and two packs whose locales differ only in case.
  it.each(['{', '{"selected":"en"}', `{"selected":"fr","packs":[${pack('fr')},${pack('FR')}]}`])(
    'gives way to English when it cannot be used: %s',
    (text) => {
      const storage = storageOf({ [STORAGE_KEY]: text });
      const manager = start(storage);
      expect([manager.warning, locales(manager)]).toEqual(['storageRecovery', ['en', 'zh-TW']]);
      // Starting up writes nothing, so the unusable text stays until the next change replaces it
      // with a good record.
      expect(storage.getItem(STORAGE_KEY)).toBe(text);
      manager.select('zh-TW');
      expect([start(storage).warning, start(storage).t('bye')]).toEqual(['', '再見']);
    },
  );
});

it('the catalogues form a language manager', () => {
  const manager = createLanguageManager(english, undefined, [traditionalChinese]);
  // Validates the whole Chinese catalogue against the English one, so an unknown key or a
  // differing placeholder would throw here.
  manager.useParentPack(traditionalChinese);
  expect(manager.t('language.imported', { name: 'Français', count: 1, total: 2 })).toBe(
    '已匯入 Français：2 則訊息中的 1 則。缺少的訊息會使用英文。選取套件並重新載入以套用。',
  );
});
