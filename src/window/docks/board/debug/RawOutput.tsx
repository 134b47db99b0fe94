/*
 * Shows the raw text of a diagnosis, switched between the kernel's log and the debugger's output.
 * Both come from the same report, so switching needs no new run. Until there is a text, a note
 * says what will appear.
 */
import { useAtom, useAtomValue } from 'jotai';
import type { DiagnosisAnswer } from '../../../../shared/answers/desktop';
import { say } from '../../../../shared/language';
import { SegmentedSwitch } from '../../../../ui';
import { boardConnectionAtom } from '../../../state/projects/polls';
import { Sheet } from '../../frame/blocks';
import { LogView } from '../../frame/LogView';
import { diagRightTabAtom } from '../state/cells';

/** The end of the kernel's log, or all that the debugger has printed. */
export function RawOutput({ report }: { report: DiagnosisAnswer | null }) {
  // Kept in an atom, the choice outlives this component, which is unmounted with its tab.
  const [view, setView] = useAtom(diagRightTabAtom);
  const { sshTarget } = useAtomValue(boardConnectionAtom);
  const views = (
    <SegmentedSwitch
      small
      label={say('View')}
      value={view}
      onChange={setView}
      segments={[
        { value: 'dmesg', label: say('Kernel dmesg Tail') },
        { value: 'gdb_raw', label: say('Full GDB Output & Registers') },
      ]}
    />
  );
  // The key makes React build a new log view at each switch. Without it the same instance would be
  // reused, and its state would pass from one text to the other.
  return (
    <Sheet className="board-raw-output" tools={views} aside={`root@${sshTarget}`}>
      {view === 'dmesg' ? (
        <LogView key={view} text={report?.dmesg_tail ?? ''} empty={<NoKernelLog />} />
      ) : (
        <LogView key={view} text={report?.gdb_output ?? ''} empty={<NoDebuggerOutput />} />
      )}
    </Sheet>
  );
}

function NoKernelLog() {
  return (
    <>
      {say('Kernel ')}
      <code>dmesg | tail -n 15</code>
      {say(' output will appear here after running a diagnosis.')}
    </>
  );
}

/**
 * JSX drops the line breaks between the pieces, so the blanks must be in the texts themselves or
 * on the same line.
 */
function NoDebuggerOutput() {
  return (
    <>
      {say('Full ')}
      <code>gdb -batch</code>
      {say(' output (including')} <code>bt full</code>
      {say(' locals and ')}
      <code>pc/sp/lr</code> {say('registers) will appear here after running a diagnosis.')}
    </>
  );
}
