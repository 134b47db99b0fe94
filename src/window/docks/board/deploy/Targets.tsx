/*
 * Lists the project's targets with their build and run state and the buttons that act on them.
 * Targets reads the rows and decides which one is active; each Target passes the board and its id
 * to functions of the state folder. The rows are not changed here: labels and disabled buttons
 * both follow from the runtime record in targetRowsAtom, so they move together when it does.
 */
import { useAtomValue } from 'jotai';
import { Bug, Hammer, Play, Rocket, ScrollText } from 'lucide-react';
import type { MouseEvent } from 'react';
import { say } from '../../../../shared/language';
import { IconButton, Tag } from '../../../../ui';
import { dockProjectAtom } from '../../cells';
import { SheetHead } from '../../frame/blocks';
import { Action, Words, wholeKib } from '../blocks';
import type { Board } from '../state/board';
import { isLive, selectedLogTargetIdAtom, type TargetRow, targetRowsAtom } from '../state/cells';
import { buildTarget, runTarget, selectTarget, showTargetOutput, stopTarget } from '../state/deploying';
import { jumpToDiagnosis } from '../state/diagnosis';
import { ProgramList, ProgramRow } from './ProgramRow';

export function Targets({ board }: { board: Board }) {
  const targets = useAtomValue(targetRowsAtom);
  const logTargetId = useAtomValue(selectedLogTargetIdAtom);
  // A project without a target id marks the row whose log is selected. The default steps in for
  // undefined only.
  const { targetId = logTargetId } = useAtomValue(dockProjectAtom);
  // This return has to stay below the hooks, which React needs in the same order on each render.
  if (targets.length === 0) return null;
  return (
    <section>
      <SheetHead
        title={say('Project Targets ({count})', { count: targets.length })}
        note={<code>ipc-deploy.json</code>}
      />
      <ProgramList>
        {targets.map((target) => (
          <Target key={target.id} board={board} target={target} isActive={target.id === targetId} />
        ))}
      </ProgramList>
    </section>
  );
}

/**
 * Run and Stop are disabled on opposite answers of isLive, so exactly one of them can be pressed.
 * Build rests only while a build is under way and can be pressed while the program runs.
 */
function Target({ board, target, isActive }: { board: Board; target: TargetRow; isActive: boolean }) {
  const { id, runtime } = target;
  // Where a button rests, the press lands behind it.
  const select = ({ target: pressed }: MouseEvent) => {
    // Clicks on the buttons bubble up to the row, so without this test a press on Stop would
    // select the target as well. Checking for Element, not HTMLElement, also covers the SVG icons
    // inside the buttons.
    if (pressed instanceof Element && !pressed.closest('.board-program-actions')) selectTarget(board, id);
  };
  return (
    <ProgramRow
      data-project-target={id}
      aria-current={isActive}
      onClick={select}
      name={id}
      marks={
        <>
          <code>{target.cwd || '.'}</code>
          <Tag>{(target.lang || 'sh').toUpperCase()}</Tag>
          <Tag>{(target.mode || 'oneshot').toUpperCase()}</Tag>
        </>
      }
      state={
        <>
          <BuildLabel {...runtime} /> · <RunLabel {...runtime} />
        </>
      }
      facts={factsOf(target)}
    >
      <Action
        data-target-action="build"
        icon={<Hammer />}
        disabled={runtime.build_state === 'building'}
        onClick={() => void buildTarget(board, id)}
      >
        {say('Build')}
      </Action>
      <Action
        data-target-action="run"
        icon={runtime.is_desktop ? <Play /> : <Rocket />}
        disabled={isLive(target)}
        onClick={() => void runTarget(board, id)}
      >
        {runtime.is_desktop ? say('Run') : say('Deploy')}
      </Action>
      <Action data-target-action="stop" disabled={!isLive(target)} onClick={() => void stopTarget(board, id)}>
        {say('Stop')}
      </Action>
      <IconButton
        label={say('Target Output')}
        icon={<ScrollText />}
        onClick={() => showTargetOutput(board, id)}
      />
      <IconButton
        label={say(' Diagnose').trim()}
        tooltip={say('Run on-target GDB backtrace, strace, and dmesg diagnosis on this app')}
        icon={<Bug />}
        onClick={() => void jumpToDiagnosis(board, id)}
      />
    </ProgramRow>
  );
}

function BuildLabel({ build_state, artifact_ready }: TargetRow['runtime']) {
  // The order of these tests decides the label. A running build comes first, so a rebuild reads
  // BUILDING even while an earlier artifact is ready.
  if (build_state === 'building') return <Words tone="run">{say('BUILDING')}</Words>;
  if (build_state === 'succeeded' || artifact_ready) return <Words tone="ok">{say('BUILT')}</Words>;
  // Reached only when no artifact is ready.
  if (build_state === 'failed') return <Words tone="err">{say('BUILD FAILED')}</Words>;
  return <Words tone="idle">{say('IDLE')}</Words>;
}

function RunLabel({ run_state, pid, run_exit_code }: TargetRow['runtime']) {
  // A missing exit code counts as 0 and takes the idle tone; any other code takes the error tone.
  const code = run_exit_code ?? 0;
  // A run state outside these cases returns no label.
  switch (run_state) {
    case 'running':
      return <Words tone="ok">{say('RUNNING · PID {pid}', { pid: pid ?? '-' })}</Words>;
    case 'starting':
      return <Words tone="ask">{say('STARTING')}</Words>;
    case 'exited':
      return <Words tone={code === 0 ? 'idle' : 'err'}>{say('EXITED ({code})', { code })}</Words>;
    case 'failed':
      return <Words tone="err">{say('FAILED')}</Words>;
    case 'stopped':
      return <Words tone="idle">{say('STOPPED')}</Words>;
  }
}

function factsOf({ runtime, run_cmd, host_artifact, build_cmd, target_bin_path }: TargetRow): string {
  const { is_desktop, artifact_size_bytes: size } = runtime;
  // For a desktop target the first non-empty one of run command, artifact and build command is
  // shown; a board target shows its path there.
  const program = is_desktop ? run_cmd || host_artifact || build_cmd : target_bin_path;
  const place = is_desktop ? 'host-os' : say('board');
  // A known size takes the place of the location. With no size, or a size of 0, a desktop target
  // ends in "host-os" and the others in the word for the board.
  return `${program} · ${size ? `${wholeKib(size)} KiB` : place}`;
}
