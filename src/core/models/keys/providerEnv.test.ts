/*
 * Tries ProviderEnv on real files in temporary folders: how a key is read, what a save leaves of
 * the file, how simultaneous saves and undos follow each other, and what still works when the file
 * cannot be read. Each test gets its file through keyFile, which writes the content before it
 * loads. The file is read back as latin1, so that one character stands for one byte.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { ProviderEnv } from './providerEnv';

async function keyFile(content?: string | Buffer, ambient = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'keys-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const keys = new ProviderEnv(join(folder, 'provider-keys.env'), ambient);
  if (content !== undefined) writeFileSync(keys.path, content);
  await keys.load();
  return { keys, read: () => readFileSync(keys.path, 'latin1') };
}

// An empty assignment hides the environment's key and yields none. The quoted NOTE spans three
// lines, so the assignment inside it does not count, and the environment's trimmed key holds.
it.each([
  ['# nothing\n', 'ambient', 'environment'],
  ['OPENAI_API_KEY=\n', undefined, 'none'],
  ['  export OPENAI_API_KEY = " quoted " # mine\r\n', 'quoted', 'env-file'],
  ['OPENAI_API_KEY=first\r\nOPENAI_API_KEY=bare # note\r\n', 'bare', 'env-file'],
  ['\uFEFFOPENAI_API_KEY=`a#b`', 'a#b', 'env-file'],
  ['NOTE="see\nOPENAI_API_KEY=inside\n"\n#OPENAI_API_KEY=off\n', 'ambient', 'environment'],
])('reads %j', async (content, key, source) => {
  const { keys } = await keyFile(content, { OPENAI_API_KEY: ' ambient ' });
  expect([keys.getKeyValue('openai'), keys.getSource('openai')]).toEqual([key, source]);
  expect(statSync(keys.path).mode & 0o777).toBe(0o600);
});

// The first row loses both assignments, the second with its two-line value and its comment, and
// LAST=2 gains a line break before the new key. An unclosed quote ends with its own line.
it.each([
  [
    '# \xa7\xda\r\nexport GROQ_API_KEY=a\r\nOTHER=1\nGROQ_API_KEY="b\nc" # old\nLAST=2',
    '# \xa7\xda\r\nOTHER=1\nLAST=2\n',
  ],
  ["GROQ_API_KEY='unclosed\n# mine\nXAI_API_KEY='x'\n", "# mine\nXAI_API_KEY='x'\n"],
  ['MY_GROQ_API_KEY=a\nGROQ_API_KEY_2=b\n', 'MY_GROQ_API_KEY=a\nGROQ_API_KEY_2=b\n'],
])('changes no other byte of %j', async (before, rest) => {
  const { keys, read } = await keyFile(Buffer.from(before, 'latin1'));
  // A replacement string would expand $&, so the key must not pass through one.
  await keys.save('groq', ' new#"$&key ');
  expect([read(), keys.getKeyValue('groq')]).toEqual([`${rest}GROQ_API_KEY='new#"$&key'\n`, 'new#"$&key']);
  expect(statSync(keys.path).mode & 0o777).toBe(0o600);
});

it('keeps every one of simultaneous saves, past those that it refuses', async () => {
  const { keys, read } = await keyFile();
  const saves = [
    ['xeb', 'one'],
    ['groq', 'a b'],
    ['groq', "'a'"],
    ['openai-codex', 'a'],
    ['xai', 'two'],
  ] as const;
  const outcomes = await Promise.all(
    saves.map(([provider, key]) => keys.save(provider, key).then(() => 'saved', String)),
  );
  expect(outcomes).toEqual([
    'saved',
    'Error: Use a printable ASCII API key without spaces.',
    'Error: Paste the API key without surrounding single quotes.',
    'Error: Unsupported provider: openai-codex',
    'saved',
  ]);
  expect(read()).toMatch(/^# Provider API keys.*\nXEB_API_KEY='one'\nXAI_API_KEY='two'\n$/);
});

it('does not undo a save that another has followed', async () => {
  const { keys } = await keyFile('GROQ_API_KEY=old\n');
  const undo = await keys.save('groq', 'wrong');
  // This save takes the place of the first as the latest for groq, so the undo below returns
  // without writing.
  await keys.save('groq', 'newer');
  await undo();
  expect(keys.getKeyValue('groq')).toBe('newer');
});

it('goes on with the environment when the file cannot be read', async () => {
  const { keys } = await keyFile(undefined, { GROQ_API_KEY: 'ambient' });
  // With a folder in place of the file, creating it fails with EEXIST, which is passed over, and
  // reading it fails with EISDIR. Loading turns that into the error text, while saving throws it.
  rmSync(keys.path);
  mkdirSync(keys.path);
  await keys.load();
  await expect(keys.save('groq', 'new')).rejects.toThrow('EISDIR');
  expect([keys.error, keys.getKeyValue('groq')]).toEqual([
    expect.stringContaining('Could not read'),
    'ambient',
  ]);
});
