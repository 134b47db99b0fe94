/*
 * Lists the agents in attentionQueueAtom, in the order the atom gives them, with ways to answer
 * each on the spot. An item combines the session's title and project with its live row, which
 * decides the buttons, the question and the notice. The links and the reply button lead to the
 * agent's card elsewhere on the dashboard.
 */
import { useAtomValue } from 'jotai';
import { MessageSquare } from 'lucide-react';
import { t } from '../../shared/language';
import { AgentMark, Button, TerminalStatus, tooltip } from '../../ui';
import { cardId, focusReply, showCard } from './cards/findCard';
import { OpenTerminalButton, PermissionButtons, Question, StaleNotice } from './cards/Prompt';
import { showsTerminalPrompt } from './liveRows';
import { attentionQueueAtom, type LiveAgent } from './overview';
import { useSummary } from './summaries/useSummary';

/** The agents that wait for the user, each with its question in full. */
export function AttentionQueue() {
  const queue = useAtomValue(attentionQueueAtom);
  // With nobody waiting, the heading goes too, instead of showing a count of 0.
  if (queue.length === 0) return null;
  return (
    <section className="attention" aria-label={t('dashboard.attention')} data-testid="dashboard-attention">
      <h2>{`${t('dashboard.attention')} (${queue.length})`}</h2>
      <ul>
        {queue.map((agent) => (
          <AttentionItem key={agent.session.id} {...agent} />
        ))}
      </ul>
    </section>
  );
}

function AttentionItem({ session, group, row }: LiveAgent) {
  // The summary's recap is preferred, then the preview of the task, then the row's own work text.
  // The || also passes over empty texts: a recap of '' with the preview 'Fix the login' shows the
  // preview. If all are empty, the line below is left out.
  const work = useSummary(row, 'task').made?.taskRecap || row.task?.preview || row.work;
  // A row that shows a terminal prompt gets no reply button, since it is answered through the
  // prompt. The stale notice belongs to waiting_permission alone.
  return (
    <li>
      <header className="dashboard-line">
        <AgentMark agent={row.agentType} needsUser />
        <a
          href={`#${cardId(session.id)}`}
          className="dashboard-cut"
          onClick={(event) => {
            // Without this the browser would follow the link and change the address's hash;
            // showCard goes to the card instead.
            event.preventDefault();
            showCard(session.id);
          }}
        >
          {session.title}
        </a>
        <span className="attention-project dashboard-cut">{group.name}</span>
        <TerminalStatus status={row.status} />
        <div className="dashboard-actions">
          <PermissionButtons row={row} approveLook="answer" />
          {!showsTerminalPrompt(row) && (
            <Button size="small" icon={<MessageSquare />} onClick={() => focusReply(session.id)}>
              {t('dashboard.reply')}
            </Button>
          )}
          <OpenTerminalButton sessionId={session.id} />
        </div>
      </header>
      {work && (
        <p className="attention-work dashboard-cut" {...tooltip(work)}>
          {work}
        </p>
      )}
      <Question row={row} />
      {row.status === 'waiting_permission' && <StaleNotice row={row} />}
    </li>
  );
}
