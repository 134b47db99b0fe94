import { OctagonX } from 'lucide-react';
import type { ReactNode } from 'react';
import { say } from '../../../shared/language';
import { Button, type ButtonProps, type Tone } from '../../../ui';
import './blocks.css';

/** A small button without a frame. The blank at the head of some texts was meant to follow the icon. */
export function Action({ children, ...rest }: ButtonProps & { children: string }) {
  return (
    <Button look="plain" size="small" {...rest}>
      {children.trim()}
    </Button>
  );
}

/** One line of a list: what it is at the left, how it stands at the right. */
export function Line({ end, children }: { end?: ReactNode; children: ReactNode }) {
  return (
    <div className="board-line">
      <span>{children}</span>
      {end && <span className="board-line-end">{end}</span>}
    </div>
  );
}

/** Words in a tone's colour; without a tone they are muted. */
export function Words({ tone, icon, children }: { tone?: Tone; icon?: ReactNode; children: ReactNode }) {
  return (
    <span className="board-words" style={tone && { color: `var(--${tone})` }}>
      {icon}
      {children}
    </span>
  );
}

/** Why the board has not told something. */
export function Silence({ error }: { error: string | undefined }) {
  return (
    <Words tone="err" icon={<OctagonX />}>
      {error || say('unknown error')}
    </Words>
  );
}

/** In place of a number that the board has not told. */
export const UNKNOWN = '–';

/** The output of a board's script, whose marks for the backend are put into words. */
export const inWords = (output: string) =>
  output.replace(/^KEST_APP_RUNNING (\d+)$/gm, (_, pid) => say('RUNNING · PID {pid}', { pid }));

/** A text that begins with a pictograph, for a place that draws the line icon instead. */
export const withoutSign = (text: string) => text.replace(/^[✓✗💥●○]\s*/u, '');

export const wholeKib = (bytes = 0) => Math.round(bytes / 1024);
export const exactKib = (bytes = 0) => (bytes / 1024).toFixed(1);
