/*
 * Lists the programs on the board, registered ones first, and offers the actions that fit each
 * one. Both lists are read from atoms, so a row changes when the inventory does, not by the click
 * itself. Most buttons send an action with an id and a path to one control function; diagnosis
 * instead jumps there with the application's name.
 */
import { useAtomValue } from 'jotai';
import { Bug, Circle, Play, RotateCw, Square, Undo2 } from 'lucide-react';
import type {
  BoardInventory,
  ManagedApplication,
  UnmanagedProgram,
} from '../../../../shared/answers/liveBoard';
import { say } from '../../../../shared/language';
import { Tag } from '../../../../ui';
import { boardConnectionAtom } from '../../../state/projects/polls';
import { dockProjectAtom } from '../../cells';
import { SheetHead, SheetNote } from '../../frame/blocks';
import { Action, Silence, UNKNOWN, Words, wholeKib, withoutSign } from '../blocks';
import { type ControlAction, controlApplication } from '../state/applications';
import type { Board } from '../state/board';
import { inventoryDataAtom, managedAppsAtom } from '../state/cells';
import { diagnosisNameOf, jumpToDiagnosis } from '../state/diagnosis';
import { ProgramList, ProgramRow } from './ProgramRow';

/** What is installed on the board: the applications of its registry, and the programs outside it. */
export function Applications({ board }: { board: Board }) {
  const managed = useAtomValue(managedAppsAtom);
  const inventory = useAtomValue(inventoryDataAtom);
  // An inventory that is absent or has no categories gives an empty list, which hides the second
  // section.
  const unmanaged = inventory?.categories?.unmanaged_external ?? [];
  const { sshTarget, connected } = useAtomValue(boardConnectionAtom);
  // Without categories the count is a dash, because a 0 would claim that the board had been asked
  // and had none.
  const count = inventory?.categories ? managed.length : UNKNOWN;
  // One program outside the registry adds ' · 1 Unmanaged' to the title; none adds nothing.
  const more = unmanaged.length > 0 ? say(' · {p0} Unmanaged', { p0: unmanaged.length }) : '';
  // The note appears for an empty list, but also below existing rows when the inventory is not ok,
  // so that its error is seen. Row keys join id and path, since the id alone may occur twice.
  return (
    <>
      <section>
        <SheetHead
          capitals
          title={say('ON-BOARD APPLICATIONS ({count} Managed{more})', { count, more })}
          aside={`root@${sshTarget} (${connected ? say('ONLINE') : say('OFFLINE')})`}
        />
        <ProgramList>
          {managed.map((app) => (
            <Managed key={`${app.id} ${app.target_bin_path}`} board={board} app={app} />
          ))}
        </ProgramList>
        {(managed.length === 0 || !inventory?.ok) && (
          <SheetNote>
            <NoApplications inventory={inventory} />
          </SheetNote>
        )}
      </section>
      {unmanaged.length > 0 && (
        <section>
          <SheetHead
            capitals
            title={
              <Words tone="ask">
                {say('UNMANAGED EXTERNAL BINARIES ({count})', { count: unmanaged.length })}
              </Words>
            }
            aside={say('Detected outside registry')}
          />
          <ProgramList>
            {unmanaged.map((program) => (
              <Unmanaged key={program.path} board={board} program={program} />
            ))}
          </ProgramList>
        </section>
      )}
    </>
  );
}

/** Only a board that has answered can have none. */
function NoApplications({ inventory }: { inventory: BoardInventory | null }) {
  const { projectName } = useAtomValue(dockProjectAtom);
  // The order matters: null means no answer yet, and a failed answer shows its error. What remains
  // is a good answer with an empty list, and only then is deploying suggested.
  if (!inventory) return say('Probing target board…');
  if (!inventory.ok) return <Silence error={inventory.error} />;
  return (
    <>
      {say('No registered apps on board. Click')} <b>{say('Deploy & Verify ({p0})', { p0: projectName })}</b>
      {say(' above to build and run.')}
    </>
  );
}

function Managed({ board, app }: { board: Board; app: ManagedApplication }) {
  const { id, lang, systemd_unit, running, target_bin_path, live_sha256, size_bytes } = app;
  // Two applications may have one name.
  const subject = { app_id: id, target_path: target_bin_path };
  // Calling this with an action only makes the click handler; nothing is sent during rendering.
  // The promise is dropped, so the row does not wait for the result.
  const control = (action: ControlAction) => () => void controlApplication(board, action, subject);
  // The list is read from the store at the click, so the name is worked out against the
  // applications known then, and the row need not subscribe to the whole list.
  const diagnose = () => jumpToDiagnosis(board, diagnosisNameOf(app, board.store.get(managedAppsAtom)));
  // Facts that are missing or zero are filtered out before joining, so no separator is left over.
  // A path /tmp/demo without a hash and with 20480 bytes gives "/tmp/demo · 20 KiB".
  const facts = [
    target_bin_path,
    live_sha256 && `SHA: ${live_sha256.slice(0, 12)}`,
    size_bytes && `${wholeKib(size_bytes)} KiB`,
  ];
  // The running flag sets icon, label and action of the first button together, so they must change
  // together. Rollback needs an earlier binary to return to, and promotion is offered only to an
  // application that has no systemd unit yet.
  return (
    <ProgramRow
      data-board-application={id}
      name={id}
      marks={
        <>
          {lang && <Tag>{lang.toUpperCase()}</Tag>}
          {systemd_unit && <Tag>{systemd_unit}</Tag>}
        </>
      }
      state={<ApplicationState {...app} />}
      facts={facts.filter(Boolean).join(' · ')}
    >
      <Action icon={running ? <Square /> : <Play />} onClick={control(running ? 'stop' : 'start')}>
        {running ? say(' Stop') : say(' Start')}
      </Action>
      <Action icon={<RotateCw />} tooltip={say('Restart application on target')} onClick={control('restart')}>
        {say(' Restart')}
      </Action>
      <Action
        icon={<Bug />}
        tooltip={say('Run on-target GDB backtrace, strace, and dmesg diagnosis on this app')}
        onClick={() => void diagnose()}
      >
        {say(' Diagnose')}
      </Action>
      {app.rollback_available && (
        <Action
          icon={<Undo2 />}
          tooltip={say('Atomically rollback to previous verified binary (.prev)')}
          onClick={control('rollback')}
        >
          {say(' Rollback (.prev)')}
        </Action>
      )}
      {!systemd_unit && (
        <Action
          tooltip={say(
            'Promote from /tmp sandbox to persistent /usr/local/bin + /etc/systemd/system service',
          )}
          onClick={control('promote-systemd')}
        >
          {say('Promote systemd')}
        </Action>
      )}
    </ProgramRow>
  );
}

/**
 * The circle is drawn as an icon, filled while running, so the sign in the text is removed. A
 * running application without a known PID shows '-'. Any sync state but 'in_sync' is shown in
 * capitals as it came, for example 'stale' as 'STALE'; without one, neither separator nor words
 * appear.
 */
function ApplicationState({ running, pid, sync_state }: ManagedApplication) {
  return (
    <>
      <Words tone={running ? 'ok' : 'idle'} icon={<Circle fill={running ? 'currentColor' : 'none'} />}>
        {withoutSign(running ? say('● RUNNING (PID {p0})', { p0: pid ?? '-' }) : say('○ STOPPED'))}
      </Words>
      {sync_state && ' · '}
      {sync_state === 'in_sync' ? (
        <Words tone="ok">{say('SHA-256 IN SYNC')}</Words>
      ) : (
        <Words tone="ask">{sync_state?.toUpperCase()}</Words>
      )}
    </>
  );
}

function Unmanaged({ board, program }: { board: Board; program: UnmanagedProgram }) {
  const { name, path, size_bytes, running, pid } = program;
  // A program outside the registry is sent with its file name as the id; the path tells apart two
  // that share a name.
  const control = (action: ControlAction) => () =>
    void controlApplication(board, action, { app_id: name, target_path: path });
  // The PID is given only while the program runs: 2048 bytes and PID 310 read "(2 KiB · PID 310)",
  // and once stopped "(2 KiB)".
  return (
    <ProgramRow
      name={name}
      state={<Words>{`(${wholeKib(size_bytes)} KiB${running ? ` · PID ${pid}` : ''})`}</Words>}
      facts={path}
    >
      <Action onClick={control('adopt')}>{say('Adopt')}</Action>
      <Action look="danger" onClick={control('remove-unmanaged')}>
        {say('Remove')}
      </Action>
    </ProgramRow>
  );
}
