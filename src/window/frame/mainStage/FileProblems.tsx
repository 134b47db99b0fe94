/*
 * Turns the list of file problems into messages that the user can dismiss one by one. What was
 * dismissed is remembered by kind and path in the component's own state, and forgotten as soon as
 * the problem leaves the list. The wording comes from a table with one function for each kind.
 */
import { useAtomValue } from 'jotai';
import { useState } from 'react';
import { say, t } from '../../../shared/language';
import type { FileProblem } from '../../../shared/settings/fileProblems';
import { Message } from '../../../ui';
import { fileProblemsAtom } from '../../state/notice';

/** Says above the stage what is wrong with the workbench's own files. */
export function FileProblems() {
  const problems = useAtomValue(fileProblemsAtom);
  const [dismissed, setDismissed] = useState<string[]>([]);
  // One that was mended and comes back is news again.
  const lasting = dismissed.filter((id) => problems.some((problem) => idOf(problem) === id));
  // Setting state while drawing makes React draw again at once, before anything is shown. The
  // comparison of lengths ends this: if two were dismissed and one is mended, 1 < 2 sets the
  // shorter list, and the next pass finds 1 and 1.
  if (lasting.length < dismissed.length) setDismissed(lasting);
  // The kind serves as the key, so the list should hold each kind once at most. Only an unsaved
  // workspace, where changes are being lost, has the error tone.
  return problems
    .filter((problem) => !dismissed.includes(idOf(problem)))
    .map((problem) => (
      <Message
        key={problem.kind}
        tone={problem.kind === 'workspaceUnsaved' ? 'err' : 'ask'}
        className="file-problem"
        onDismiss={() => setDismissed([...dismissed, idOf(problem)])}
      >
        {TEXTS[problem.kind](problem)}
      </Message>
    ));
}

/**
 * The reason is left out, so a dismissed problem stays away when just its reason changes, while
 * the same kind with another path is shown.
 */
const idOf = ({ kind, path }: FileProblem) => `${kind} ${path}`;

/**
 * The record type demands a text for every kind, so a new kind does not compile without one. The
 * texts are functions because they need the path, and some the reason, of the problem at hand.
 */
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
  settingsReplaced: ({ path }) =>
    say('The settings file had a mistake and has been written anew. The previous file is kept as {path}', {
      path,
    }),
  quickActionsReplaced: ({ path }) =>
    say(
      'The file of quick actions had a mistake and has been written anew. The previous file is kept as {path}',
      { path },
    ),
  settings: ({ path, reason }) =>
    say('The settings in {path} are not used until the file is corrected: {reason}', { path, reason }),
  quickActions: ({ path, reason }) =>
    say('The quick actions in {path} are not used until the file is corrected: {reason}', { path, reason }),
};
