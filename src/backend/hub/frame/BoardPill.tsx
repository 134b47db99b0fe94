/*
 * Shows how far the board can be reached, as a dot, a text and a tooltip that repeats the text
 * under a heading. Until the atom holds a connection, a fixed text stands in and no reach class is
 * set. `boardReach` decides both the class and the wording, so the two agree.
 */
import { useAtomValue } from 'jotai';
import { t } from '../../../shared/language';
import { classNames, tooltip } from '../../../ui';
import { connectionAtom } from '../page/state';
import { boardReach, connectedPorts, type Reachable } from '../setup/boardReach';

/** Whether the board answers over the network, only shows on USB, or is not there. */
export function BoardPill() {
  const connection = useAtomValue(connectionAtom);
  const text = connection ? reachText(connection) : t('ui.cf1a945bb26f');
  return (
    <span
      id="topBoardPill"
      className={classNames('board-pill', connection && boardReach(connection))}
      {...tooltip(`${t('ui.195e80cc68d7')}\n${text}`)}
    >
      <span className="board-dot" />
      <span id="topBoardText">{text}</span>
    </span>
  );
}

function reachText(connection: Reachable): string {
  // Empty when no port is connected, which is why the online text falls back to a dash.
  const ports = connectedPorts(connection).join(', ');
  switch (boardReach(connection)) {
    case 'online': {
      const model = connection.ethernet_ssh.model ?? 'phyBOARD-AM64x';
      return t('ui.bf9b6558771c', { p0: model, p1: ports || '–' });
    }
    case 'partial':
      return t('ui.a7ff2bb08429', { p0: ports });
    case 'offline':
      return t('ui.ef3ff88c65b3');
  }
}
