import { atom, useAtom } from 'jotai';
import { useState } from 'react';
import { t } from '../../../shared/language';

/** What is typed for a decision in the dialog is not shown in the drawer. */
export type CardPlace = 'dialog' | 'drawer';

/** Typed texts by place and decision, so that they outlive a closing. */
const textsAtom = atom<Record<string, string>>({});

/** The state of one card: its text, the answer that is under way, and why the last one was refused. */
export function useDecision(place: CardPlace, decisionId: string) {
  const key = `${place}:${decisionId}`;
  const [texts, setTexts] = useAtom(textsAtom);
  const [isBusy, setBusy] = useState(false);
  const [feedback, setFeedback] = useState('');
  const setText = (text: string) =>
    setTexts(({ [key]: _before, ...others }) => (text ? { ...others, [key]: text } : others));
  const send = async (request: () => Promise<{ ok: boolean; error?: string }>) => {
    if (isBusy) return;
    setBusy(true);
    setFeedback('');
    const answer = await request();
    if (answer.ok) setText('');
    else setFeedback(answer.error || t('autopilot.decision.stale'));
    setBusy(false);
  };
  return { text: texts[key] ?? '', setText, isBusy, feedback, setFeedback, send };
}
