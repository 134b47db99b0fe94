import { Check, OctagonX } from 'lucide-react';
import type { ReactNode } from 'react';
import { tooltip } from '../../../ui';

const SIGNS: Record<string, { tone: string; icon: ReactNode }> = {
  '✓': { tone: 'information', icon: <Check /> },
  '✗': { tone: 'error', icon: <OctagonX /> },
  '💥': { tone: 'crash', icon: <OctagonX /> },
};

/** What a dock's last action has said. A sign at the head of the text sets the tone and is drawn as an icon. */
export function StatusLine({ text }: { text: string }) {
  const [first = ''] = text;
  const sign = SIGNS[first];
  const words = sign ? text.slice(first.length).trimStart() : text;
  return (
    <div role="status" className="dock-status" data-tone={sign?.tone ?? 'information'} {...tooltip(words)}>
      {sign?.icon}
      <span>{words}</span>
    </div>
  );
}

/** The status for a text that was announced with a tone. */
export function withSign(text: string, tone?: 'ok' | 'err'): string {
  const [first = ''] = text;
  if (!tone || SIGNS[first]) return text;
  return `${tone === 'ok' ? '✓' : '✗'} ${text}`;
}
