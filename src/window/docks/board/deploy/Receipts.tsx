/*
 * Shows one block per receipt of the last deploy, or a hint naming the project while there are
 * none. Receipts reads the atoms and passes each receipt to Receipt, which builds its block from
 * the top down: verdict and timings, installed program, error, notes, oracle detail, then program
 * output. A part whose data is absent is left out, so a deploy that stopped early gives a shorter
 * block.
 */
import { useAtomValue } from 'jotai';
import { CircleCheck, OctagonX } from 'lucide-react';
import type { DeployReceipt } from '../../../../shared/answers/desktop';
import { say } from '../../../../shared/language';
import { dockProjectAtom } from '../../cells';
import { Sheet, SheetNote, SheetPart } from '../../frame/blocks';
import { exactKib, inWords, Line, Words, withoutSign } from '../blocks';
import { appDeployReceiptsAtom } from '../state/cells';

/** What the last deploy has done with each application. */
export function Receipts() {
  const receipts = useAtomValue(appDeployReceiptsAtom);
  const { projectName } = useAtomValue(dockProjectAtom);
  // The head shows this count whenever there are receipts, so if two have failed it says 0
  // verified and not Ready.
  const verified = receipts.filter(({ ok }) => ok).length;
  return (
    <Sheet
      capitals
      title={say('LATEST BUILD & DEPLOY RECEIPT + TARGET STDOUT')}
      aside={receipts.length > 0 ? say('{p0} app(s) verified', { p0: verified }) : say('Ready')}
    >
      {receipts.map((receipt) => (
        <Receipt key={receipt.id} receipt={receipt} />
      ))}
      {receipts.length === 0 && (
        <SheetNote>
          {say('Click ')}
          <b>{say('Deploy & Verify ({p0})', { p0: projectName })}</b>{' '}
          {say('to see build timing, SHA-256 verification, health oracle check, and live target ')}
          <code>stdout</code>/<code>stderr</code>
          {say(' output here.')}
        </SheetNote>
      )}
    </Sheet>
  );
}

function Receipt({ receipt }: { receipt: DeployReceipt }) {
  const { id, ok, build_ms = 0, deploy_ms = 0, error, notes = [], oracle_detail, stdout, stderr } = receipt;
  const tone = ok ? 'ok' : 'err';
  // The filter drops an absent or empty stream, and the "[stderr]" heading comes only with text
  // under it. Stdout "a" and stderr "b" give three lines: a, [stderr], b. With neither, the string
  // is empty and no output box is drawn.
  const output = [stdout, stderr && `[stderr]\n${stderr}`].filter(Boolean).join('\n');
  return (
    <SheetPart>
      <Line
        end={
          <>
            {say('build ')}
            <b>{build_ms}ms</b>
            {say(' · deploy+verify')} <b>{deploy_ms}ms</b>
          </>
        }
      >
        <b>
          <Words tone={tone} icon={ok ? <CircleCheck /> : <OctagonX />}>
            {withoutSign(ok ? say('✓ VERIFIED') : say('✗ FAILED'))}
          </Words>{' '}
          · {id}
        </b>
        <Words>{kindOf(receipt)}</Words>
      </Line>
      <Installed {...receipt} />
      {!ok && error && <pre className="board-output">{error}</pre>}
      {notes.length > 0 && <pre className="board-output">{notes.join('\n')}</pre>}
      {oracle_detail && (
        <Line>
          {say('Oracle: ')}
          <Words tone={tone}>
            <code>{oracle_detail}</code>
          </Words>
        </Line>
      )}
      {output && <pre className="board-output">{inWords(output)}</pre>}
    </SheetPart>
  );
}

function kindOf({ lang, mode, stage }: DeployReceipt): string {
  // One known value is enough, and the other becomes "?": mode "oneshot" without a language gives
  // " (? · oneshot)". The stage is used only when both are missing.
  if (lang || mode) return ` (${(lang || '?').toUpperCase()} · ${mode || '?'})`;
  return stage ? say(' (stage: {p0})', { p0: stage }) : '';
}

/** A deploy that has ended before the upload has compared no digests, and so found no mismatch. */
function Installed({ target_bin_path, size_bytes, target_sha256, sha256_matched }: DeployReceipt) {
  // Either a path or a digest is enough to draw the line.
  if (!target_bin_path && !target_sha256) return null;
  // Once there is a digest, anything but a true sha256_matched reads as a mismatch, a missing
  // value included.
  const digest = target_sha256 && (
    <Words tone={sha256_matched ? 'ok' : 'err'}>
      SHA-256: <code>{target_sha256.slice(0, 14)}…</code> ({sha256_matched ? say('MATCHED') : say('MISMATCH')}
      )
    </Words>
  );
  return (
    <Line end={digest}>
      {say('Target: ')}
      <code>{target_bin_path}</code> ({exactKib(size_bytes)} KiB)
    </Line>
  );
}
