/*
 * Shows the runner's state as one sheet: an offer to install what is missing, a card for the
 * program, the last check and the commands found. All of it comes from the last runner state in
 * the store, which is null until an answer has come; the card then shows the project with the word
 * for stopped, and the other parts stay empty. The buttons hand their command back to HostPanels.
 */
import { useAtomValue } from 'jotai';
import type { HostCommands, HostRunnerState, HostTaskReceipt } from '../../../shared/answers/host';
import { t } from '../../../shared/language';
import { Button, Message, StatusGlyph, Tag, tooltip } from '../../../ui';
import type { DockProject } from '../cells';
import { Sheet, SheetPart, StateWord } from '../frame/blocks';
import type { HostPanels } from './hostPanels';

/** How the program and its last check stand, and the commands that were found in the project. */
export function ProcessSheet({ panels }: { panels: HostPanels }) {
  const { runnerState: runner } = useAtomValue(panels.knownAtom);
  // The hint is itself the command: it is shown in the message and passed unchanged to install.
  const hint = runner?.commands.install_hint;
  return (
    <Sheet title={t('desktop.run.processTitle')} note={<code>{panels.project.projectLang}</code>}>
      {hint && (
        <Message
          tone="ask"
          className="host-install"
          actions={
            <Button size="small" onClick={() => panels.install(hint)}>
              {t('desktop.run.installAction')}
            </Button>
          }
        >
          {t('desktop.run.installHint', { cmd: hint })}
        </Message>
      )}
      <ProcessCard project={panels.project} runner={runner} />
      {runner?.last_task && <LastCheck check={runner.last_task} />}
      <SheetPart title={t('desktop.run.detectedCommands')}>
        {runner && <Commands commands={runner.commands} panels={panels} />}
      </SheetPart>
    </Sheet>
  );
}

function ProcessCard({ project, runner }: { project: DockProject; runner: HostRunnerState | null }) {
  // An empty text leaves out the whole paragraph, both before the first answer and when no fact
  // applies.
  const facts = runner ? factsOf(runner) : '';
  return (
    <SheetPart className="host-card">
      <div className="host-row">
        <b className="host-name" {...tooltip(project.projectName)}>
          {project.projectName}
        </b>
        <Tag>{project.projectLang.toUpperCase()}</Tag>
        {stateWord(runner)}
      </div>
      {facts && <p>{facts}</p>}
      {runner?.detected_url && (
        <p>
          {t('desktop.run.localUrlLabel')}:{' '}
          <a href={runner.detected_url} target="_blank" rel="noreferrer">
            <code>{runner.detected_url}</code>
          </a>
        </p>
      )}
      {runner?.command && <code>{runner.command}</code>}
    </SheetPart>
  );
}

/**
 * Running outranks whatever the status says. Any state that is not running, error or exited reads
 * as stopped, and so does a runner that is not known yet.
 */
function stateWord(runner: HostRunnerState | null) {
  if (runner?.running) return <StateWord tone="ok">{t('desktop.status.running')}</StateWord>;
  if (runner?.status === 'error') return <StateWord tone="err">{t('desktop.status.error')}</StateWord>;
  const hasExited = runner?.status === 'exited';
  return (
    <StateWord tone="idle">{hasExited ? t('desktop.status.exited') : t('desktop.status.stopped')}</StateWord>
  );
}

/**
 * Each entry is either a label or a falsy value that the filter drops. A running program with pid
 * 7 gives its pid and uptime, joined by a dot. One that has ended with code 0 and has no pid gives
 * the exit code alone: the comparison with null keeps the 0, which a plain truth test would lose.
 */
function factsOf({ pid, running, uptime_seconds: seconds, exit_code: code }: HostRunnerState): string {
  const facts = [
    pid && t('desktop.run.pidLabel', { pid }),
    running && t('desktop.run.uptimeLabel', { seconds }),
    !running && code !== null && t('desktop.run.exitCodeLabel', { code }),
  ];
  return facts.filter(Boolean).join(' · ');
}

/**
 * The receipt's ok flag alone decides the colour, glyph and word; the exit code is not looked at
 * here.
 */
function LastCheck({ check }: { check: HostTaskReceipt }) {
  return (
    <SheetPart className="host-row">
      <b>{check.kind.toUpperCase()}</b>
      <code className="host-command" {...tooltip(check.command)}>
        {check.command}
      </code>
      <Tag tone={check.ok ? 'ok' : 'err'} icon={<StatusGlyph status={check.ok ? 'completed' : 'failed'} />}>
        {check.ok ? t('desktop.run.lastTaskPass') : t('desktop.run.lastTaskFail')}
      </Tag>{' '}
      <span className="host-quiet">({check.duration_ms}ms)</span>
    </SheetPart>
  );
}

/**
 * This is the order of the rows. Each name is also the key under which HostCommands holds the
 * command, so a new kind has to exist there as well.
 */
const COMMAND_KINDS = ['run', 'typecheck', 'test', 'build'] as const;

function Commands({ commands, panels }: { commands: HostCommands; panels: HostPanels }) {
  // Kinds with an empty command get no row. runFound receives the whole set and not just the one
  // line, because a run may need its build typed before it: run './app' with build 'make' becomes
  // 'make && ./app' when run_needs_build is set.
  return (
    <ul>
      {COMMAND_KINDS.filter((kind) => commands[kind]).map((kind) => (
        <li key={kind} className="host-row host-detected">
          <span className="host-quiet">{kind}: </span>
          <code className="host-command" {...tooltip(commands[kind])}>
            {commands[kind]}
          </code>
          <Button size="small" look="plain" onClick={() => panels.runFound(kind, commands)}>
            {t('desktop.run.openInTerminal')}
          </Button>
        </li>
      ))}
    </ul>
  );
}
