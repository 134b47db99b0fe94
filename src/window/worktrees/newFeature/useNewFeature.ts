/*
 * Holds the form of a feature dialog and carries a start through to a new terminal session. The
 * hook loads the worktree options, copies the written texts into a draft per project, which
 * outlives the dialog because it sits in the jotai store, and hands out two actions, loadIssue and
 * start. Both go through attempt, which turns whatever they throw into the shown error. That is
 * why failed answers from the core and the checks of objectionTo are raised as exceptions.
 */
import { atom, useAtom, useStore } from 'jotai';
import { useEffect, useState } from 'react';
import type { CodingArea } from '../../../shared/contract/codingArea';
import { errorText } from '../../../shared/errorText';
import type { FeatureIssue, FeatureIssueResult } from '../../../shared/git/featureIssues';
import type { WorktreeCreateOptions } from '../../../shared/git/worktrees';
import { t } from '../../../shared/language';
import type { AgentType } from '../../../shared/terminals/records';
import { showNotice } from '../../state/notice';
import type { SessionRequest } from '../../state/sessions/sessions';
import type { FeatureProject } from '../dialogs';
import { useLongWork } from '../useLongWork';
import { featureBranchName, featurePrompt } from './featureTexts';

export type FeatureCore = Pick<
  CodingArea,
  | 'getWorktreeCreateOptions'
  | 'getFeatureIssue'
  | 'createFeatureIssue'
  | 'checkNewWorktree'
  | 'createWorktree'
>;

export interface FeatureForm {
  /** The user describes the feature, or an issue does. */
  mode: 'input' | 'issue';
  reference: string;
  title: string;
  description: string;
  /**
   * Counts only without an issue in the form. Empty means that nothing was chosen yet, and
   * objectionTo refuses to start with that.
   */
  issueChoice: '' | 'skip' | 'create';
  /** Loaded, or made from title and description. */
  issue?: FeatureIssue;
  branch: string;
  baseRef: string;
  agent: AgentType;
}

const EMPTY_FORM: FeatureForm = {
  mode: 'input',
  reference: '',
  title: '',
  description: '',
  issueChoice: '',
  branch: '',
  baseRef: 'HEAD',
  agent: 'pi',
};

/** What was written for a feature that has not started yet, by the project's id. */
const draftsAtom = atom<Readonly<Record<string, Partial<FeatureForm> | undefined>>>({});

/** Keeps what was entered and takes the steps of a start: issue, worktree, session. */
export function useNewFeature(
  core: FeatureCore,
  project: FeatureProject,
  onWorktreeCreated: () => void,
  onStarted: (session: SessionRequest) => void,
) {
  const { id: projectId, path: projectPath } = project;
  const [drafts, setDrafts] = useAtom(draftsAtom);
  // Read once, when the dialog mounts. A draft has only the mode, the reference and the two texts,
  // so branch, base, agent and issue choice begin again from EMPTY_FORM.
  const [form, setForm] = useState<FeatureForm>({ ...EMPTY_FORM, ...drafts[projectId] });
  const [options, setOptions] = useState<WorktreeCreateOptions>();
  const [busy, setBusy] = useState(false);
  const { isLocked, hasLeft } = useLongWork(busy);
  const store = useStore();
  const [error, setError] = useState('');
  const change = (part: Partial<FeatureForm>) => setForm((current) => ({ ...current, ...part }));

  useEffect(() => {
    const ask = async () => {
      const found = await core.getWorktreeCreateOptions(projectPath);
      setOptions(found);
      // The options are kept even when they are a refusal: canStart looks at the same two
      // conditions and stays false.
      if (!found.ok || !found.hasCommits) setError(found.error || t('worktree.create.noCommitsErr'));
    };
    ask().catch((failure: unknown) => setError(errorText(failure)));
  }, [core, projectPath]);

  const { title, description, issue } = form;
  // Once it is filed, the next try would make another issue of the same text.
  const mode = issue ? 'issue' : form.mode;
  // The draft does not hold the issue itself, only the way back to it. When issue 12 was made from
  // the texts, the draft says mode 'issue' and reference '#12', which loadIssue can fetch after
  // the dialog is opened again.
  const reference = form.mode === 'input' && issue ? `#${issue.number}` : form.reference;
  useEffect(() => {
    const draft = { mode, reference, title, description };
    setDrafts((kept) => ({ ...kept, [projectId]: draft }));
  }, [projectId, mode, reference, title, description, setDrafts]);

  const createsIssue = form.mode === 'input' && form.issueChoice === 'create' && !form.issue;
  // Asks only for what no input can mend. Missing choices and a bad branch name are told by
  // objectionTo once start is pressed.
  const canStart = !!options?.ok && options.hasCommits && (form.mode === 'input' || !!form.issue);

  const attempt = (work: () => Promise<void>) => () => {
    if (busy) return;
    setBusy(true);
    setError('');
    work()
      .catch((failure: unknown) => {
        // After the dialog is gone nobody sees its error field, so the failure also goes to the
        // window's notices.
        if (hasLeft()) showNotice(store, errorText(failure));
        setError(errorText(failure));
      })
      .finally(() => setBusy(false));
  };
  const loadIssue = attempt(async () => {
    const issue = issueOf(await core.getFeatureIssue({ projectPath, reference: form.reference }));
    // Replaces whatever branch name was entered before with one made from the issue.
    change({ issue, branch: featureBranchName(issue) });
  });
  const start = attempt(async () => {
    const objection = objectionTo(form, options);
    if (objection) throw new Error(objection);

    const asked = { projectPath, branchName: form.branch.trim(), baseRef: form.baseRef.trim() || 'HEAD' };
    // An issue on GitHub cannot be taken back.
    const check = createsIssue ? await core.checkNewWorktree(asked) : undefined;
    // Without an issue to file there was no check beforehand, and a refusal comes from
    // createWorktree instead.
    if (check?.ok === false) throw new Error(check.error);
    const linked = createsIssue
      ? issueOf(await core.createFeatureIssue({ projectPath, title, body: description }))
      : issue;
    // It is on GitHub now, whatever fails next: another try must find it here.
    change({ issue: linked });
    const worktree = await core.createWorktree(asked);
    if (!worktree.ok) throw new Error(worktree.error || t('worktree.create.failed'));
    onWorktreeCreated();
    // Whoever has left the dialog gets the worktree but no session, and the draft stays.
    if (hasLeft()) return;
    setDrafts((kept) => ({ ...kept, [projectId]: undefined }));
    onStarted({
      title: linked ? `#${linked.number} ${linked.title}` : title.trim(),
      agentType: form.agent,
      cwd: worktree.sessionCwd,
      projectId,
      customArgs: '',
      initialPrompt: featurePrompt(`${title}\n\n${description}`, linked),
      autoStartAgent: true,
    });
  });

  return { form, change, options, busy, isLocked, error, setError, createsIssue, canStart, loadIssue, start };
}

/**
 * Unwraps an answer or throws its error, for attempt to show.
 */
function issueOf(answer: FeatureIssueResult): FeatureIssue {
  if (!answer.ok) throw new Error(answer.error || t('feature.issueFailed'));
  return answer.issue;
}

/** What can be told before anything is made. */
function objectionTo(form: FeatureForm, options: WorktreeCreateOptions | undefined): string | undefined {
  if (!form.issue && form.mode === 'issue') return t('feature.loadFirst');
  if (!form.issue && !form.issueChoice) return t('feature.chooseIssue');
  const branch = form.branch.trim();
  // With branches 'main' and 'cart', the entry ' cart ' is refused: it is compared after trimming,
  // as start sends it.
  if (!branch || options?.branches.some(({ name }) => name === branch)) return t('feature.newBranchRequired');
  return undefined;
}
