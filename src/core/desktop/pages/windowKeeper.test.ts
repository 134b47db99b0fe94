/*
 * A failed opening must leave no claim behind: the first call throws before a window attaches, and
 * the one blank window that attaches later has to go to the second call.
 */
import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { Connection } from '../protocol/connection';
import { WindowKeeper } from './windowKeeper';

const BLANK = 'file:///blank.html';

test('a window that could not be opened does not keep the next one from its page', async () => {
  const browser = new PassThrough();
  const nothing = () => {};
  const host = {
    opened: nothing,
    closed: nothing,
    focusChanged: nothing,
    newWindow: nothing,
    layerMessage: nothing,
  };
  // What the keeper sends is read and discarded, and no command gets an answer, so `start` below
  // is not awaited.
  const keeper = new WindowKeeper(new Connection(new PassThrough().resume(), browser), BLANK, false, host);
  void keeper.start();
  const options = { url: 'file:///page.html', bridge: '' };
  const fail = async () => {
    throw new Error('No browser');
  };
  await expect(keeper.open(options, fail)).rejects.toThrow('No browser');

  const params = { sessionId: 's', targetInfo: { targetId: 'second', url: BLANK } };
  const showBlank = async () =>
    void browser.write(`${JSON.stringify({ method: 'Target.attachedToTarget', params })}\0`);
  expect(await keeper.open(options, showBlank)).toMatchObject({ id: 'second' });
});
