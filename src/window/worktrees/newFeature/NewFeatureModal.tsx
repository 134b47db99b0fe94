/*
 * Draws the dialog in which a feature is described or an issue is loaded, a branch and an agent
 * are chosen, and the work is started. The form, the loading and the start live in useNewFeature;
 * this code shows its state and reports edits through `change`. The hook's whole result is spread
 * into IssueReference or Description, depending on the mode, and into Workplace. When the hook
 * hands over a session, it goes to the owner and the dialog closes.
 */
import { GitBranch } from 'lucide-react';
import { AGENT_PROFILES } from '../../../shared/agents/profiles';
import { defaultWorktreePathForBranch } from '../../../shared/git/worktreePaths';
import { say, t } from '../../../shared/language';
import type { AgentType, EachOnce } from '../../../shared/terminals/records';
import { Button, Choice, Dialog, Excerpt, Message, TextArea, TextField, tooltip } from '../../../ui';
import type { SessionRequest } from '../../state/sessions/sessions';
import type { FeatureProject } from '../dialogs';
import './NewFeatureModal.css';
import { type FeatureCore, useNewFeature } from './useNewFeature';

/**
 * The order here is the order of the options in the choice of an agent.
 */
const FEATURE_AGENTS: EachOnce<Exclude<AgentType, 'shell'>> = ['pi', 'codex', 'claude', 'agy'];
/**
 * For fields that hold branch names, refs and issue numbers: an automatic capital or correction
 * would change what they refer to.
 */
const NO_SPELLING = { spellCheck: false, autoCapitalize: 'off' };

interface NewFeatureModalProps {
  core: FeatureCore;
  project: FeatureProject;
  onWorktreeCreated: () => void;
  onCreate: (session: SessionRequest) => void;
  onClose: () => void;
}

/**
 * Taken from the hook itself, so the parts below follow whatever it returns without a second
 * declaration.
 */
type Feature = ReturnType<typeof useNewFeature>;

/** From an idea or an issue to an agent at work on it, in a branch and worktree of its own. */
export function NewFeatureModal({
  core,
  project,
  onWorktreeCreated,
  onCreate,
  onClose,
}: NewFeatureModalProps) {
  // The session is handed over before the dialog is closed, so the owner has it by the time
  // onClose runs.
  const feature = useNewFeature(core, project, onWorktreeCreated, (session) => {
    onCreate(session);
    onClose();
  });
  const { form, change, options, busy, isLocked, error, canStart } = feature;
  // An issue held in the mode 'input' is shown as one created from the description, in the mode
  // 'issue' as one that is linked. Once created, it also disables the choice of the source,
  // because switching there would clear the issue from the form.
  const createdIssue = form.mode === 'input' && !!form.issue;
  const startLabel = feature.createsIssue ? t('feature.createAndStart') : t('feature.start');
  // Two states hold the dialog back. `busy` disables the fields and keeps a press outside from
  // closing it, while `isLocked` disables Cancel, so there can be work under way that may still be
  // cancelled.
  return (
    <Dialog
      width={600}
      icon={<GitBranch />}
      title={t('feature.title')}
      locked={isLocked}
      staysOnOutsidePress={busy}
      onClose={onClose}
      onSubmit={() => canStart && feature.start()}
      footerStart={
        error && (
          <Message tone="err" className="new-feature-error">
            {error}
          </Message>
        )
      }
      footer={
        <>
          <Button onClick={onClose} disabled={isLocked}>
            {say('Cancel')}
          </Button>
          <Button type="submit" look="primary" busy={busy} disabled={!canStart}>
            {busy ? t('feature.working') : startLabel}
          </Button>
        </>
      }
    >
      <fieldset className="new-feature" disabled={busy}>
        <p className="new-feature-project">
          <b>{project.name}</b> · <code {...tooltip(project.path)}>{project.path}</code>
        </p>
        {options?.ok && !options.hasCommits && <FirstCommit isGitRepo={options.isGitRepo} />}
        <Choice
          label={t('feature.source')}
          value={form.mode}
          disabled={createdIssue}
          onChange={(mode) => {
            // Any value but 'issue' counts as 'input', which also narrows the string to a mode.
            // The issue belongs to the source being left and is dropped with it.
            change({ mode: mode === 'issue' ? mode : 'input', issue: undefined });
            // The message shown may be about the source just left, such as a reference that did
            // not load.
            feature.setError('');
          }}
        >
          <option value="input">{t('feature.fromInput')}</option>
          <option value="issue">{t('feature.fromIssue')}</option>
        </Choice>
        {form.mode === 'issue' ? <IssueReference {...feature} /> : <Description {...feature} />}
        {form.issue && (
          <Message tone={createdIssue ? 'ok' : 'run'}>
            {createdIssue ? t('feature.issueCreated') : t('feature.linkedIssue')} #{form.issue.number}:{' '}
            {form.issue.title}
            <br />
            <code>{form.issue.url}</code>
          </Message>
        )}
        <Workplace {...feature} />
      </fieldset>
    </Dialog>
  );
}

/** What to do about a project without commits; one that was made in the hub is not even a repository. */
function FirstCommit({ isGitRepo }: { isGitRepo: boolean }) {
  // A repository without commits needs these two commands; a folder that is no repository gets
  // 'git init' before them, three lines in all. HEAD, the placeholder for the base, resolves only
  // once there is a commit.
  const commands = ['git add .', 'git commit -m "Initial commit"'];
  return (
    <Message tone="ask">
      {say('To make the first commit, run this in a terminal of the project, then open New feature again:')}
      <Excerpt>{(isGitRepo ? commands : ['git init', ...commands]).join('\n')}</Excerpt>
    </Message>
  );
}

/**
 * Each edit of the reference drops the loaded issue, so the issue shown below never belongs to an
 * older text in the field.
 */
function IssueReference({ form, change, loadIssue }: Feature) {
  // Spaces alone count as blank, for the button as well as for the Enter key.
  const isBlank = !form.reference.trim();
  return (
    <div className="new-feature-reference">
      <TextField
        required
        {...NO_SPELLING}
        label={t('feature.issueReference')}
        placeholder="#123"
        value={form.reference}
        onChange={(reference) => change({ reference, issue: undefined })}
        onKeyDown={({ key, nativeEvent }) => {
          // Enter loads the issue like the button does. While an input method is composing, Enter
          // only confirms the characters, so it is ignored then. With an issue already loaded,
          // Enter does not load it again.
          if (key === 'Enter' && !nativeEvent.isComposing && !isBlank && !form.issue) loadIssue();
        }}
      />
      <Button disabled={isBlank} onClick={loadIssue}>
        {t('feature.loadIssue')}
      </Button>
    </div>
  );
}

/** Once an issue has been made of them, title and description are fixed. */
function Description({ form, change }: Feature) {
  // A filed issue also removes the choice of whether to create one. Until then that choice is
  // required, and its empty value means that nothing has been decided; a value other than 'skip'
  // or 'create' is stored as empty.
  const isFiled = !!form.issue;
  return (
    <>
      <TextField
        required
        data-autofocus
        label={t('feature.name')}
        disabled={isFiled}
        value={form.title}
        onChange={(title) => change({ title })}
      />
      <TextArea
        rows={4}
        label={t('feature.description')}
        disabled={isFiled}
        value={form.description}
        onChange={(description) => change({ description })}
      />
      {!isFiled && (
        <Choice
          required
          label={t('feature.issueApproval')}
          note={form.issueChoice === 'create' && t('feature.issuePreview')}
          value={form.issueChoice}
          onChange={(choice) =>
            change({ issueChoice: choice === 'skip' || choice === 'create' ? choice : '' })
          }
        >
          <option value="">{t('feature.chooseIssue')}</option>
          <option value="skip">{t('feature.withoutIssue')}</option>
          <option value="create">{t('feature.createIssue')}</option>
        </Choice>
      )}
    </>
  );
}

function Workplace({ form, change, options }: Feature) {
  // The folder is a preview under the branch field. It needs both the root of the repository,
  // which comes with the options, and a branch that is not blank; otherwise the value is falsy and
  // no note appears.
  const folder =
    options?.repoRoot && form.branch.trim() && defaultWorktreePathForBranch(options.repoRoot, form.branch);
  // The chosen agent arrives as a plain string, so it is looked up in FEATURE_AGENTS to get its
  // type back. A value that is not in the list leaves the agent as it was.
  return (
    <>
      <TextField
        required
        code
        {...NO_SPELLING}
        label={t('feature.branch')}
        placeholder="feat/my-feature"
        note={folder && <code {...tooltip(folder)}>{folder}</code>}
        value={form.branch}
        onChange={(branch) => change({ branch })}
      />
      <div className="new-feature-pair">
        <TextField
          code
          {...NO_SPELLING}
          label={t('feature.base')}
          placeholder="HEAD"
          value={form.baseRef}
          onChange={(baseRef) => change({ baseRef })}
        />
        <Choice
          label={t('feature.agent')}
          value={form.agent}
          onChange={(chosen) =>
            change({ agent: FEATURE_AGENTS.find((agent) => agent === chosen) ?? form.agent })
          }
        >
          {FEATURE_AGENTS.map((agent) => (
            <option key={agent} value={agent}>
              {AGENT_PROFILES[agent].name}
            </option>
          ))}
        </Choice>
      </div>
    </>
  );
}
