/*
 * Turns a diagnosis report into a verdict, the stack frames and the last system calls. While there
 * is no report it shows how to get one. A report that failed ends at its error text, so the
 * verdict is drawn only from a report that succeeded.
 */
import { useAtomValue } from 'jotai';
import type { DiagnosisAnswer } from '../../../../shared/answers/desktop';
import { say } from '../../../../shared/language';
import { Message } from '../../../../ui';
import { Sheet, SheetNote, SheetPart, StackFrames } from '../../frame/blocks';
import { withoutSign } from '../blocks';
import { diagTargetAppAtom } from '../state/cells';

/** Whether the program has crashed, where, and what it has asked of the kernel last. */
export function CallStack({ report }: { report: DiagnosisAnswer | null }) {
  // This is the application now selected; the binary that the report is about stands beside the
  // verdict.
  const app = useAtomValue(diagTargetAppAtom);
  return (
    <Sheet capitals title={say('GDB BATCH CALL STACK & STRACE SYSCALLS')} aside={<code>{app}</code>}>
      {report ? <Report report={report} /> : <HowToBegin />}
    </Sheet>
  );
}

function Report({ report }: { report: DiagnosisAnswer }) {
  const { ok, error, crashed, signal, signal_reason, stack_frames = [], strace_tail } = report;
  // An error text counts as failure even when ok is true, and a failure without a text still gets
  // a message.
  if (error || !ok) {
    return (
      <Message tone="err" className="board-verdict">
        {String(error || say('unknown error'))}
      </Message>
    );
  }
  // The pictograph belongs to the translated text and is cut off when drawn: signal SIGSEGV with
  // reason "bad address" ends as "Signal: SIGSEGV (bad address)". A missing signal or reason
  // becomes an empty text.
  const verdict = crashed
    ? say('💥 Signal: {p0} ({p1})', { p0: signal ?? '', p1: signal_reason ?? '' })
    : say('✓ Exited / Running Cleanly (Zero Fatal Signals)');
  return (
    <>
      <Message tone={crashed ? 'err' : 'ok'} className="board-verdict">
        <b>{withoutSign(verdict)}</b>
        <code>{report.target_bin_path}</code>
      </Message>
      {stack_frames.length > 0 && (
        <SheetPart>
          <StackFrames frames={stack_frames} />
        </SheetPart>
      )}
      {strace_tail && (
        <SheetPart title={say('RECENT SYSCALLS (STRACE TAIL)')}>
          <pre className="board-syscalls">{strace_tail}</pre>
        </SheetPart>
      )}
    </>
  );
}

/**
 * The sentence is cut into pieces so that bold words and code can stand between them. The text '
 * Diagnose' keeps its leading blank as it is looked up, and loses it only afterwards.
 */
function HowToBegin() {
  return (
    <SheetNote>
      {say('Select a target binary above and click')} <b>{say('Run Diagnosis')}</b>
      {say(' (or click')} <b>{say(' Diagnose').trim()}</b>
      {say(' on any app in')} <code>deploy.apps</code>
      {say(') to capture on-target')} <code>gdb -batch -ex "bt full"</code>, <code>strace</code>
      {say(', and ')}
      <code>dmesg</code>.
    </SheetNote>
  );
}
