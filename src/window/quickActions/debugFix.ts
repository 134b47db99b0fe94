/*
 * Answers the text that the "Debug / Fix" action types into a terminal. It first gathers the tails
 * of the open shells and the notes on the interface and hands them to `collectDebugContext`, whose
 * findings carry the path of what was captured. A template wins over the built-in texts. Without
 * one, a shell gets a build followed by a print of the captured file, and an agent gets a one-line
 * prompt that depends on whether an error was captured.
 */
import { say } from '../../shared/language';
import { quotePosix } from '../../shared/shellQuoting';
import { collectDebugContext, type DebugContextFindings } from '../debugContext/debugContext';
import type { InterfaceFacts } from '../docks/handoff/interfaceFacts';
import { code, foreign, plain, STALE_NOTE } from '../docks/handoff/promptText';
import { sessionsAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { activeProjectAtom } from '../state/projects/projects';
import { activeProjectSessionsAtom } from '../state/sessions/sessionLists';
import type { BuildFacts } from './buildFacts';
import { interpolateQuickActionTemplate, onOneLine } from './template';

/**
 * Counts for each shell by itself, not for the joined text.
 */
const TAIL_LINES = 80;

/** Stores what the shells and the project's interface show for the agent, and answers what to type so that the failure gets mended. */
export async function debugFixText(
  window: WindowContext,
  template: string,
  facts: BuildFacts,
  seen: InterfaceFacts,
): Promise<string> {
  // Runs before a text is chosen, so the context is gathered even when a template is then used and
  // the findings are not read.
  const findings = await collectDebugContext(window.backend, window.persona, {
    project_dir: facts.projectFolder,
    ...(facts.target && { target_id: facts.target.id }),
    terminal_tail: shellTails(window),
    ...seen,
  });
  const { shell } = facts;
  if (template) return interpolateQuickActionTemplate(template, facts.values(), shell);
  return shell ? buildAndShow(facts, findings.path) : agentPrompt(facts, findings, seen);
}

function shellTails({ store, widgets }: WindowContext): string {
  // With no active project there is nothing to narrow by, so the shells of all sessions are taken.
  const sessions = store.get(store.get(activeProjectAtom) ? activeProjectSessionsAtom : sessionsAtom);
  return sessions
    .filter((session) => session.agentType === 'shell')
    .map(({ id, title }) => ({ title, text: widgets.getRecentPlainTextTail(id, TAIL_LINES) }))
    .filter(({ text }) => text)
    .map(({ title, text }) => `--- [${title}] ---\n${text}`)
    .join('\n\n');
}

/** Builds and then prints what was captured of the failure. */
function buildAndShow(facts: BuildFacts, contextPath: string): string {
  const path = `${facts.projectFolder}/${contextPath}`;
  // In the POSIX form `;` lets `cat` run even after a failed build, which is when its output
  // matters, and `|| true` makes the line succeed where the file is missing.
  return facts.buildCommand(
    facts.shell === 'powershell'
      ? ` & type "${path}" 2>nul`
      : `; cat ${quotePosix(onOneLine(path))} 2>/dev/null || true`,
  );
}

function agentPrompt(facts: BuildFacts, findings: DebugContextFindings, seen: InterfaceFacts) {
  const { hasCapturedError, isStale } = findings;
  const path = facts.pathOf(findings.path);
  const picture = findings.screenshotPath && facts.pathOf(findings.screenshotPath);
  const { project_name: name, lang, project_path: folder } = facts.values();
  const work = hasCapturedError
    ? `inspect ${path} first for captured build/runtime/stderr/GUI output${guiClause(seen, picture)}${isStale ? STALE_NOTE : ''}, check or reproduce if needed, fix the root cause, and verify.`
    : `run build, test, or diagnostic checks in ${folder} to reproduce any failure, identify the root cause, fix it, and verify.`;
  // What was captured tells of the project's own folder.
  const place = hasCapturedError && facts.isElsewhere ? `${facts.folderNote} ` : '';
  // Names, folders and translated clauses may hold line breaks, and one of them would submit the
  // prompt half typed.
  return onOneLine(`${place}Debug and fix ${name} (${lang}): ${work}`);
}

function guiClause({ ui_selection, screenshot_b64 }: InterfaceFacts, screenshotPath: string) {
  // With no component selected, a picture can still be mentioned alone.
  if (!ui_selection) {
    return screenshotPath && say(' (including GUI screenshot `{p0}`)', { p0: foreign(screenshotPath) });
  }
  return say(' (including selected GUI component `{p0}`{p1}{p2})', {
    p0: foreign(ui_selection.component_id),
    p1: ui_selection.user_note ? ` with note: "${plain(ui_selection.user_note)}"` : '',
    // An earlier picture does not show this component.
    p2: screenshot_b64 && screenshotPath ? ` and screenshot ${code(screenshotPath)}` : '',
  });
}
