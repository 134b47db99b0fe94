import type { QuestionVerdict } from '../../prompts/verdicts';
import { hasEnded } from '../../state/autopilot';
import type { TurnReview } from './turnReview';

/** What has happened to another agent of the run, under a name that nothing else gets. */
type PeerEvent = `${'told' | 'stopped' | 'brought' | 'ended'} ${string}`;

/** That a peer has begun with what it was told is none. */
export function peerEvents({ autopilot, run, session }: TurnReview): PeerEvent[] {
  const peers = run.participants.filter(({ sessionId }) => sessionId !== session.id);
  return peers.flatMap(({ sessionId }): PeerEvent[] => {
    const { instructions = [], results = [], cancelled } = autopilot.sharedContexts.get(sessionId) ?? {};
    const peer = autopilot.liveSessions.get(sessionId);
    return [
      ...instructions.filter(({ kind }) => kind !== 'clarification').map(({ id }) => `told ${id}` as const),
      ...results.map(({ id }) => `brought ${id}` as const),
      ...(cancelled ? [`stopped ${sessionId}` as const] : []),
      ...(!peer || hasEnded(peer) ? [`ended ${sessionId}` as const] : []),
    ];
  });
}

/** An agent that goes on hears of results after its next turn; one that is to rest might never. */
export function isOvertaken({ action }: QuestionVerdict, news: PeerEvent[]): boolean {
  return news.some((event) => action !== 'answer' || /^(?:told|stopped) /.test(event));
}
