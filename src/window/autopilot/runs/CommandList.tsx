/*
 * Lists a run's commands under a filter and mounts them ten per animation frame. CommandList picks
 * the commands, Commands deals them out and Command draws one. KINDS ties these together: it gives
 * each kind its name, the filter it falls under and the colour of its edge. The filter lives in an
 * atom outside the components, so the user's choice outlasts the list and also applies to the next
 * report.
 */
import { atom, useAtom } from 'jotai';
import { Bot } from 'lucide-react';
import { memo, useEffect, useState } from 'react';
import type { GoalCommand, GoalCommandKind } from '../../../shared/autopilot/goalRuns';
import { say, t } from '../../../shared/language';
import { SegmentedSwitch, Tag } from '../../../ui';
import { factsOf, type WordFacts } from '../marks';
import { formatDuration, formatSeconds } from '../times';
import { Section } from './Section';

type CommandFilter = 'all' | 'prompts' | 'permissions';

const PORTION = 10;

const commandFilterAtom = atom<CommandFilter>('all');

interface KindFacts extends WordFacts {
  /**
   * No kind carries "all": that value is only a choice in the switch, and CommandList tests for it
   * before it looks at the kind.
   */
  filter: CommandFilter;
  /**
   * Ends up as data-edge. A kind without one gets "plain" in Command.
   */
  edge?: 'goal' | 'ask' | 'err';
}

// The core writes no "human_acceptance", but a stored run may hold one.
const KINDS: Record<GoalCommandKind | 'human_acceptance', KindFacts> = {
  kickoff: { labelKey: 'autopilot.cmd.kickoff', filter: 'prompts', edge: 'goal' },
  follow_up: { labelKey: 'autopilot.cmd.followUp', filter: 'prompts', edge: 'goal' },
  answer: { labelKey: 'autopilot.cmd.answer', filter: 'prompts', edge: 'goal' },
  clarification: { labelKey: 'autopilot.cmd.clarification', filter: 'prompts' },
  user_chat_steer: { labelKey: 'autopilot.cmd.userChatSteer', filter: 'prompts' },
  goal_updated: { labelKey: 'autopilot.cmd.goalUpdated', filter: 'prompts' },
  gate_run: { labelKey: 'autopilot.cmd.gateRun', filter: 'prompts' },
  gate_repair: { labelKey: 'autopilot.cmd.gateRepair', filter: 'prompts' },
  permission_approve: { labelKey: 'autopilot.cmd.permissionApprove', filter: 'permissions' },
  permission_deny: { labelKey: 'autopilot.cmd.permissionDeny', filter: 'permissions', edge: 'err' },
  user_escalation: { labelKey: 'autopilot.cmd.userEscalation', filter: 'permissions', edge: 'ask' },
  user_resolution: { labelKey: 'autopilot.cmd.userResolution', filter: 'permissions' },
  checkpoint_pause: { labelKey: 'autopilot.cmd.checkpointPause', filter: 'permissions' },
  checkpoint_continue: { labelKey: 'autopilot.cmd.checkpointContinue', filter: 'permissions' },
  human_acceptance: { labelKey: 'autopilot.cmd.humanAcceptance', filter: 'permissions' },
};

/** All that the Autopilot said and decided in a run, oldest first. */
export const CommandList = memo(function CommandList({ commands }: { commands: GoalCommand[] }) {
  const [filter, setFilter] = useAtom(commandFilterAtom);
  // The lookup goes through factsOf because a stored run may hold a kind that KINDS lacks. Such a
  // command has no filter, so it shows under "all" and under neither of the other two. Filtering
  // keeps the order of the commands.
  const shown = commands.filter(({ kind }) => filter === 'all' || factsOf(KINDS, kind).filter === filter);
  const title = t('autopilot.reports.commandsTitle');
  const filters = (
    <SegmentedSwitch
      small
      className="autopilot-end"
      label={title}
      value={filter}
      onChange={setFilter}
      segments={[
        { value: 'all', label: t('autopilot.reports.filterAll') },
        { value: 'prompts', label: t('autopilot.reports.filterPrompts') },
        { value: 'permissions', label: t('autopilot.reports.filterPermissions') },
      ]}
    />
  );
  // The key mounts Commands anew for each filter, so its count starts at ten again. Without it, a
  // count already raised by a long list would draw the next list in one go. The note also appears
  // when the run has commands but none that pass the filter.
  return (
    <Section name="commands" icon={<Bot />} title={title} tools={filters}>
      {shown.length === 0 && <p className="report-detail">{t('autopilot.reports.noCommands')}</p>}
      <Commands key={filter} commands={shown} />
    </Section>
  );
});

/** A portion in each frame: a whole log at once would hold the window up. */
function Commands({ commands }: { commands: GoalCommand[] }) {
  // May end above the length, which slice allows: 25 commands are drawn with counts of 10, 20 and
  // 30. The count never shrinks, so commands that arrive later are added to those on show.
  const [count, setCount] = useState(PORTION);
  const hasMore = count < commands.length;
  // Each frame raises the count, which runs the effect again for the next portion until nothing is
  // left. If the list later outgrows the count, hasMore turns true and the dealing resumes. The
  // cleanup cancels a frame that is still due when the list unmounts.
  useEffect(() => {
    if (!hasMore) return;
    const frame = requestAnimationFrame(() => setCount(count + PORTION));
    return () => cancelAnimationFrame(frame);
  }, [count, hasMore]);
  return commands.slice(0, count).map((command) => <Command key={command.id} command={command} />);
}

/**
 * Memo matters here: each new portion renders Commands again, and without it all earlier rows
 * would be redrawn in every frame.
 */
const Command = memo(function Command({ command }: { command: GoalCommand }) {
  // The latency is compared with undefined, so a latency of 0 is still shown. An empty delivery or
  // reason is left out, and an empty question or prompt becomes a dash.
  const { kind, offsetMs, delivery, latencyMs, sessionTitle, agentType, worktreeLabel, reason } = command;
  // For an unknown kind, name is the stored word itself and edge falls back to "plain".
  const { name, edge = 'plain' } = factsOf(KINDS, kind);
  return (
    <div className="report-entry report-command" data-edge={edge}>
      <div className="autopilot-line">
        <span className="autopilot-note">+{formatDuration(offsetMs)}</span>
        <b>{name}</b>
        {delivery && <Tag>{delivery}</Tag>}
        {latencyMs !== undefined && (
          <span className="autopilot-note autopilot-end">{formatSeconds(latencyMs)}</span>
        )}
      </div>
      <dl>
        <dt>{t('autopilot.reports.fieldSendTo')}</dt>
        <dd>{`${sessionTitle} · ${agentType}${worktreeLabel ? ` (${worktreeLabel})` : ''}`}</dd>
        <dt>{t('autopilot.reports.fieldQuestionFromAgent')}</dt>
        <dd>{command.questionFromAgent || '—'}</dd>
        <dt>{t('autopilot.reports.fieldPrompt')}</dt>
        <dd>{command.promptSent || '—'}</dd>
        {reason && (
          <>
            <dt>{say('Reason')}</dt>
            <dd>{reason}</dd>
          </>
        )}
      </dl>
    </div>
  );
});
