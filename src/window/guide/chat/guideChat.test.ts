/*
 * Tests the chat object against a real store and a fake core whose answers the test gives by hand.
 * That makes it possible to type, close the chat or start a new one while a request is still open,
 * and to see what becomes of the late answer. The messages, the starter questions and the mascot
 * are read from the atoms.
 */
import { createStore } from 'jotai';
import { expect, test, vi } from 'vitest';
import type { ProviderStatus } from '../../../shared/agents/providerStatus';
import type { CodingArea } from '../../../shared/contract/codingArea';
import type { GuideChatResult, GuideSamplesResult } from '../../../shared/guide/chat';
import { emptyGuideMemory } from '../../../shared/guide/memory';
import { providerStatusAtom } from '../../state/settings';
import { guideHighlightAtom, handleGuideStepDone, openGuide, toggleGuidePanel } from '../layers';
import { awaitedStepAtom, dynamicSamplesAtom, mascotStateAtom, messagesAtom, sampleStateAtom } from './cells';
import { GuideChat } from './guideChat';

const ANSWER: GuideChatResult = { ok: true, answer: 'So.', provider: 'p', model: 'm' };
/**
 * Waits for a turn of the event loop, by which time the promise callbacks already queued have run.
 */
const settled = () => new Promise(setImmediate);

/** A request that the test answers, the oldest first. */
function held<Answer>() {
  const waiting: ((answer: Answer) => void)[] = [];
  const request = vi.fn((_sent?: unknown) => new Promise<Answer>((resolve) => waiting.push(resolve)));
  const answer = async (given: Answer) => {
    // Lets the chat send its request first; with nothing waiting, the answer would be lost. The
    // second wait lets the chat take it in.
    await settled();
    waiting.shift()?.(given);
    await settled();
  };
  return Object.assign(request, { answer });
}

/**
 * Opens a chat on a store of its own, with a ready provider and a panel as its topic.
 */
async function openChat() {
  const store = createStore();
  const core = {
    guideChatSend: held<GuideChatResult>(),
    guideChatReset: held<void>(),
    guideChatSuggestSamples: held<GuideSamplesResult>(),
    guideChatSuggestSamplesStop: vi.fn(async () => {}),
    getGuideMemory: async () => emptyGuideMemory(),
    onGuideMemoryUpdated: () => () => {},
    onGuideChatProgress: () => () => {},
  } satisfies Partial<CodingArea>;
  store.set(providerStatusAtom, { ready: true } as ProviderStatus);
  openGuide(store, { panelId: 'dock' });
  const chat = new GuideChat({ persona: 'kest-arm', store, core: core as Partial<CodingArea> as CodingArea });
  chat.start();
  // A reset left open would stay first in the queue and take an answer meant for a later one.
  await core.guideChatReset.answer();
  const texts = () => store.get(messagesAtom).map(({ text }) => text);
  const starters = () => [store.get(sampleStateAtom), ...store.get(dynamicSamplesAtom)];
  return { store, core, chat, texts, starters };
}

test('typing ends the search for starter questions, but leaves those that are shown', async () => {
  const { core, chat, starters } = await openChat();
  // No project is active, so the request must not carry a project name.
  expect(core.guideChatSuggestSamples.mock.lastCall?.[0]).not.toHaveProperty('context.projectName');
  chat.type('H');
  expect(core.guideChatSuggestSamplesStop).toHaveBeenCalledOnce();
  // The search was stopped by typing, so its late answer must not be shown.
  await core.guideChatSuggestSamples.answer({ ok: true, samples: ['Late?'] });
  expect(starters()).toEqual(['listening']);
  chat.type('');
  expect(starters()).toEqual(['ready']);

  // Not awaited, because it could not finish before the test answers it below.
  void chat.starters.request();
  await core.guideChatSuggestSamples.answer({ ok: true, samples: ['a', 'b', 'c', 'd'] });
  // Four came and three are kept. Typing no longer changes the state once questions are shown.
  chat.type('H');
  expect(starters()).toEqual(['ready', 'a', 'b', 'c']);
});

test('a closed chat asks the model for nothing', async () => {
  const { store, core, starters } = await openChat();
  // The chat was open, so this closes it while the search is still running.
  toggleGuidePanel(store);
  await core.guideChatSuggestSamples.answer({ ok: true, samples: ['Late?'] });
  expect(starters()).toEqual(['idle']);
  expect(core.guideChatSuggestSamplesStop).toHaveBeenCalledOnce();
  expect(core.guideChatSuggestSamples).toHaveBeenCalledOnce();
});

test('after New chat the old reply is dropped, and the next question waits until the core has forgotten', async () => {
  const { store, core, chat, texts } = await openChat();
  void chat.send('Old');
  await settled();
  chat.newChat();
  void chat.send('New');
  // Goes to the oldest request, which is "Old". Its reply must not appear in the new chat.
  await core.guideChatSend.answer(ANSWER);
  expect(texts()).toEqual(['New']);
  // "New" is already listed but not yet sent, as the reset has not been answered.
  expect(core.guideChatSend).toHaveBeenCalledOnce();
  await core.guideChatReset.answer();
  await core.guideChatSend.answer({ ok: false, error: 'busy' });
  // The error code becomes a sentence for the user, and the mascot shows the failure.
  expect(texts()).toEqual(['New', 'The guide is still answering the previous question.']);
  expect(store.get(mascotStateAtom)).toBe('fail');
});

test('a step that is done takes its highlight away and is told like a question', async () => {
  const { store, core, chat, texts } = await openChat();
  void chat.send('How?');
  store.set(guideHighlightAtom, { requestId: 'r', sessionId: 'guide', componentId: 'hub.new-project' });
  // The question is still running and has no reply, so the highlight alone awaits nothing.
  expect(store.get(awaitedStepAtom)).toBeNull();
  await core.guideChatSend.answer(ANSWER);
  expect(store.get(awaitedStepAtom)).toBe('hub.new-project');

  // Called on the store alone; the running chat has to notice it and send the step.
  handleGuideStepDone(store, 'hub.new-project');
  await core.guideChatSend.answer(ANSWER);
  // The finished step stands in the conversation as a message and gets a reply of its own.
  expect(texts()).toEqual(['How?', 'So.', '[user completed step: hub.new-project]', 'So.']);
  expect(store.get(guideHighlightAtom)).toBeNull();
  expect(store.get(mascotStateAtom)).toBe('success');
});
