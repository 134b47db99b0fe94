/*
 * Runs the board's language self-test and keeps the choice of language it uses. The test asks the
 * backend to build and deploy the stored choice and puts the results in the store; a failed or
 * empty answer becomes an error text, as long as the board still shows the project it began with.
 * Choosing a language stores it at once, and may then put a question whose agreement changes the
 * project's own stack.
 */
import { say } from '../../../../shared/language';
import { LABELS } from '../../../../shared/projects/stackLabels';
import type { FrameActions } from '../../../frame/actions';
import { activeProjectAtom } from '../../../state/projects/projects';
import { questionAtom } from '../../../state/question';
import type { Board } from './board';
import { deployErrorAtom, deployLangAtom, deployResultsAtom } from './cells';
import { beginIn, whileDeploying } from './deploying';

/** Builds a small program in the chosen language, or in all four, and runs it on the board. */
export function runLanguageTest(board: Board): Promise<void> {
  const { store, window, project } = board;
  return whileDeploying(board, async () => {
    beginIn(board, 'multilang');
    const lang = store.get(deployLangAtom);
    const answer = await window.backend.ask('POST /api/setup/test-lang', { lang, deploy: true });
    const { results = [] } = answer;
    // Results are kept even when the answer is not ok, so a run that failed in one language still
    // shows the others.
    if (results.length > 0) {
      store.set(deployResultsAtom, results);
      void board.inventory.now();
    }
    if ((answer.ok && results.length > 0) || !board.shows(project)) return;
    // An ok answer without results ends here too and gets the last text. With results, the first
    // entry that carries an error supplies the words.
    const text =
      results.length > 0
        ? results.find(({ error }) => error)?.error || say('Check verification output below')
        : (!answer.ok && answer.error) || say('Deploy request failed');
    store.set(deployErrorAtom, { text });
  });
}

/** The project follows the choice only when the user agrees: a new stack replaces its target. */
export function chooseLanguage(
  board: Board,
  lang: string,
  changeProjectLang: FrameActions['handleChangeActiveProjectLang'],
): void {
  const { store, project: shown } = board;
  store.set(deployLangAtom, lang);
  const project = store.get(activeProjectAtom);
  // The choice is already stored at this point, so these cases change the self-test alone. 'all'
  // names no single stack that a project could take.
  if (!project || lang === 'all' || lang === project.lang) return;
  const values = { project: project.name, old: stackName(project.lang ?? 'unknown'), new: stackName(lang) };
  const change = async () => {
    // Checked when the user agrees, not when the question is put, because the board may show
    // another project by then.
    const error = board.shows(shown) ? await changeProjectLang(lang) : undefined;
    if (error) board.announcer('deploy')(error, 'err');
  };
  store.set(questionAtom, {
    title: say('Change the stack of {project}?', values),
    text: say(
      'The self-test now uses {new}. Should {project} change from {old} to {new} too? A target that Pelm has made is then replaced, with its build command, artifact and path on the board, and starter sources are added.',
      values,
    ),
    agree: say('Change to {new}', values),
    onAgree: () => void change(),
  });
}

const stackName = (lang: string) => String(LABELS[lang] ?? lang);
