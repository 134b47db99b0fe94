/*
 * Shows the build or run log of the selected target, with the target choice and the log switch in
 * the head. The selected id, the log kind and the logs come from separate atoms, so the logs held
 * may belong to another target than the selected one; the ids are compared before any text is
 * shown.
 */
import { useAtom, useAtomValue } from 'jotai';
import { say } from '../../../../shared/language';
import { Choice, SegmentedSwitch } from '../../../../ui';
import { Sheet } from '../../frame/blocks';
import { LogView } from '../../frame/LogView';
import { inWords } from '../blocks';
import type { Board } from '../state/board';
import { selectedLogTargetIdAtom, targetLogKindAtom, targetLogsAtom, targetRowsAtom } from '../state/cells';
import { selectTarget } from '../state/deploying';

/** The build log or the run log of one target. */
export function TargetOutput({ board }: { board: Board }) {
  const targets = useAtomValue(targetRowsAtom);
  const targetId = useAtomValue(selectedLogTargetIdAtom);
  const logs = useAtomValue(targetLogsAtom);
  const [kind, setKind] = useAtom(targetLogKindAtom);
  const choice = targets.length > 0 && (
    <Choice
      className="board-head-choice"
      aria-label={say('Target Output')}
      value={targetId}
      onChange={(id) => selectTarget(board, id)}
    >
      {targets.map(({ id, cwd }) => (
        <option key={id} value={id}>{`${id} (${cwd || '.'})`}</option>
      ))}
    </Choice>
  );
  const kinds = (
    <SegmentedSwitch
      small
      label={say('Log')}
      value={kind}
      onChange={setKind}
      segments={[
        { value: 'build', label: say('Build Log') },
        { value: 'run', label: say('Run Log') },
      ]}
    />
  );
  // The key changes with target and kind, so React mounts a new LogView and no view state carries
  // over from the log shown before.
  return (
    <Sheet title={say('Target Output')} note={choice} tools={kinds}>
      <LogView
        key={`${targetId} ${kind}`}
        text={logs?.targetId === targetId ? inWords(logs[kind]) : ''}
        empty={say('No log output recorded yet for this target.')}
      />
    </Sheet>
  );
}
