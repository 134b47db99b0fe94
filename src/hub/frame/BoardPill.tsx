/*
 * Draws the board's connection as a pill with a coloured state, a short text and a tooltip.
 * `boardReach` decides both the class name and the sentence, so the two agree; until a first
 * connection is known, the pill has no state class and says that it is probing.
 */
import { useAtomValue } from 'jotai';
import { say } from '../../shared/language';
import { classNames, tooltip } from '../../ui';
import { connectionAtom } from '../page/state';
import { boardReach, connectedPorts, type Reachable } from '../setup/boardReach';

/** Whether the board answers over the network, only shows on USB, or is not there. */
export function BoardPill() {
  const connection = useAtomValue(connectionAtom);
  const text = connection ? reachText(connection) : say('Probing target board…');
  return (
    <span
      id="topBoardPill"
      className={classNames('board-pill', connection && boardReach(connection))}
      {...tooltip(`${say('View hardware wiring and target board status')}\n${text}`)}
    >
      <span className="board-dot" />
      <span id="topBoardText">{text}</span>
    </span>
  );
}

function reachText(connection: Reachable): string {
  // Without ports this is an empty text, which picks the shorter online sentence below.
  const ports = connectedPorts(connection).join(', ');
  switch (boardReach(connection)) {
    case 'online': {
      // An empty model name is replaced too, not just a missing one.
      const model = connection.ethernet_ssh.model || 'phyBOARD-AM64x';
      return ports
        ? say('{p0} · ETH2 connected · {p1}', { p0: model, p1: ports })
        : say('{p0} · ETH2 connected', { p0: model });
    }
    case 'partial':
      return say('ETH2 disconnected · Only {p0} detected', { p0: ports });
    case 'offline':
      return say('Target offline (ETH2 and USB disconnected)');
  }
}
