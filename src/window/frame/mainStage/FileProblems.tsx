import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { say, t } from '../../../shared/language';
import type { FileProblem } from '../../../shared/settings/fileProblems';
import { Message } from '../../../ui';
import { fileProblemsAtom } from '../../state/notice';

/** Says above the stage what is wrong with the workbench's own files. */
export function FileProblems() {
  const problems = useAtomValue(fileProblemsAtom);
  const [dismissed, setDismissed] = useState<FileProblem['kind'][]>([]);
  // One that was mended and comes back is news again.
  const lasting = dismissed.filter((kind) => problems.some((problem) => problem.kind === kind));
  if (lasting.length < dismissed.length) setDismissed(lasting);
  return problems
    .filter(({ kind }) => !dismissed.includes(kind))
    .map((problem) => (
      <Message
        key={problem.kind}
        tone={problem.kind === 'workspaceUnsaved' ? 'err' : 'ask'}
        className="file-problem"
        onDismiss={() => setDismissed([...dismissed, problem.kind])}
      >
        {TEXTS[problem.kind](problem)}
      </Message>
    ));
}

const TEXTS: Record<FileProblem['kind'], (problem: FileProblem) => string> = {
  workspaceUnsaved: ({ path, reason }) =>
    say('The workspace cannot be saved to {path}, so changes will be gone at the next start: {reason}', {
      path,
      reason,
    }),
  workspaceSetAside: ({ path }) => t('workspace.setAside.body', { path }),
  workspaceRepaired: ({ path }) =>
    say(
      'Parts of the saved workspace were damaged and have been left out. The file as it was is kept as {path}.',
      { path },
    ),
  settings: ({ path, reason }) =>
    say('The settings in {path} are not used until the file is corrected: {reason}', { path, reason }),
  quickActions: ({ path, reason }) =>
    say('The quick actions in {path} are not used until the file is corrected: {reason}', { path, reason }),
};
