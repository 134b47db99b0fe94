/*
 * Checks the way of a translatable text between two processes. The sender wraps a key and its
 * values, withLanguageMetadata turns the wrapped texts into plain English and lists their paths in
 * _kestMessages, and localizePayload uses that list to write the reader's wording into the same
 * object.
 */
import { expect, it } from 'vitest';
import { uiMessage, withLanguageMetadata } from './authoredText';
import { localizePayload } from './localizePayload';

const missing = (path: string) => uiMessage('ui.11182892b081', { p0: path });
const inEnglish = (path: string) =>
  `Directory not found: ${path}. Check the path or use Create New from Configuration.`;

it('a text acts as its English wording', () => {
  expect(`${missing('/x')}`).toBe(inEnglish('/x'));
  expect(JSON.stringify([missing('/x')])).toBe(JSON.stringify([inEnglish('/x')]));
  expect(withLanguageMetadata(missing('/x'))).toBe(inEnglish('/x'));
  // Keys are looked up as own properties, so a name inherited from Object.prototype counts as
  // unknown.
  expect(() => uiMessage('toString')).toThrow('Unknown language key: toString');
});

it('an answer lists where its texts stand, those of embedded answers included', () => {
  const when = new Date(0);
  const inner = withLanguageMetadata({ error: missing('/in') });
  const answer = withLanguageMetadata({
    inner: { own: missing('/own'), ...inner },
    items: [1, { name: missing('/list') }],
    when,
  });
  // The embedded answer's list is taken over before its members are walked, so "error" precedes
  // "own". The date is no plain record and passes through unchanged.
  expect(answer).toEqual({
    inner: { own: inEnglish('/own'), error: inEnglish('/in') },
    items: [1, { name: inEnglish('/list') }],
    when,
    _kestMessages: [
      { path: ['inner', 'error'], key: 'ui.11182892b081', values: { p0: '/in' } },
      { path: ['inner', 'own'], key: 'ui.11182892b081', values: { p0: '/own' } },
      { path: ['items', 1, 'name'], key: 'ui.11182892b081', values: { p0: '/list' } },
    ],
  });
  expect(withLanguageMetadata(answer)).toEqual(answer);
  // A _kestMessages that is no array is dropped, and without texts no new list is added.
  expect(withLanguageMetadata({ ok: true, _kestMessages: 'x' })).toEqual({ ok: true });
});

it('the reader puts the listed texts into the own language and skips what leads nowhere', () => {
  const key = 'ui.11182892b081';
  const sent = JSON.parse(
    JSON.stringify(withLanguageMetadata({ list: [{ error: missing('/x') }], count: 3 })),
  );
  // Apart from the list's own entry, these lead to a number, inherited members, an absent member
  // or no place at all.
  sent._kestMessages.push(
    { path: ['count'], key },
    { path: ['list', 'constructor', 'name'], key },
    { path: ['__proto__', 'polluted'], key },
    { path: ['gone', 'error'], key },
    { path: [], key },
    { key },
    null,
  );
  const read = localizePayload(sent, (name, values) => `${name} ${JSON.stringify(values)}`);
  expect(read).toBe(sent);
  expect([sent.list, sent.count]).toEqual([[{ error: `${key} {"p0":"/x"}` }], 3]);
});
