/*
 * Lets the user name a program and its arguments, run the diagnosis and send the result to an
 * agent. The choice lives in shared atoms, so the buttons pass on only the board. Both sheets are
 * given the same report from one atom, and therefore show the same run side by side.
 */
import { useAtom, useAtomValue } from 'jotai';
import { Bug, Send } from 'lucide-react';
import { say } from '../../../../shared/language';
import { Choice, Tag, TextField, tooltip } from '../../../../ui';
import { Columns, ToolRow } from '../../frame/blocks';
import { recipientTitleAtom } from '../../handoff/handOff';
import { Action } from '../blocks';
import type { Board } from '../state/board';
import {
  diagArgsAtom,
  diagReportAtom,
  diagTargetAppAtom,
  managedAppsAtom,
  runningDiagnosesAtom,
} from '../state/cells';
import { diagnose, diagnosisNameOf, sendDiagnosis } from '../state/diagnosis';
import { CallStack } from './CallStack';
import './DebugTab.css';
import { RawOutput } from './RawOutput';

/** Runs an application on the board under the debugger, and hands what it finds to the agent. */
export function DebugTab({ board }: { board: Board }) {
  const report = useAtomValue(diagReportAtom);
  // The atom holds a number, not a flag: when it falls from 2 to 1, the button is still busy.
  const isRunning = useAtomValue(runningDiagnosesAtom) > 0;
  // The general name stands in only for a title that is null or undefined.
  const agent = { p0: useAtomValue(recipientTitleAtom) ?? say('Active Agent') };
  return (
    <>
      <ToolRow
        end={
          <>
            <Action look="default" icon={<Bug />} busy={isRunning} onClick={() => void diagnose(board)}>
              {isRunning ? say('Running GDB & strace on Board…') : say('Run Diagnosis')}
            </Action>
            <Action
              look="primary"
              icon={<Send />}
              tooltip={say('Send structured crash stack trace and syscall report directly to {p0}', agent)}
              onClick={() => void sendDiagnosis(board)}
            >
              {report?.crashed ? say('Ask {p0} to Fix Crash', agent) : say('Send to {p0}', agent)}
            </Action>
          </>
        }
      >
        <Tag>{say(' On-Target GDB 9.1 + strace + dmesg').trim()}</Tag>
        <Subject />
      </ToolRow>
      <Columns>
        <CallStack report={report} />
        <RawOutput report={report} />
      </Columns>
    </>
  );
}

/** What is to be diagnosed, and with which arguments. */
function Subject() {
  const apps = useAtomValue(managedAppsAtom);
  // A name is worked out against the whole list, since two applications may share an id. The list
  // of installed applications uses the same function for its own jump to diagnosis, so an
  // application has one name in both places. The order matches that of the applications, which
  // lets the options below find their name by index.
  const names = apps.map((one) => diagnosisNameOf(one, apps));
  const [app, setApp] = useAtom(diagTargetAppAtom);
  const [args, setArgs] = useAtom(diagArgsAtom);
  const choose = say('Select a deployed target application to diagnose');
  const appHint = say('App ID or /tmp/brenvik/binary');
  const argsHint = say('CLI args (e.g. --crash-test)');
  // The list and the first text field edit the same value. A typed path such as /tmp/demo is not
  // among the names, so the list falls back to its custom entry, whose value is empty. Picking
  // that entry changes nothing, because an empty name is not stored; the text stays in the field
  // to be edited.
  return (
    <>
      <Choice
        className="board-subject"
        aria-label={choose}
        {...tooltip(choose)}
        value={names.includes(app) ? app : ''}
        onChange={(name) => name && setApp(name)}
      >
        {apps.map(({ id, target_bin_path }, index) => (
          <option key={names[index]} value={names[index]}>{`${id} (${target_bin_path})`}</option>
        ))}
        <option value="">{say('Custom binary path…')}</option>
      </Choice>
      <TextField
        code
        className="board-subject"
        aria-label={appHint}
        placeholder={appHint}
        value={app}
        onChange={setApp}
      />
      <TextField
        code
        className="board-subject"
        aria-label={argsHint}
        placeholder={argsHint}
        value={args}
        onChange={setArgs}
      />
    </>
  );
}
