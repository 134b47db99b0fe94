/*
 * Shows the choice between a new and an existing worktree for a session in a repository, and below
 * it the panel for the chosen side. No choice is kept here: the fields are drawn from `placement`
 * and `choice`, and an edit goes up through `onChange` as the part that changed. `makesWorktree`
 * picks the panel, and `canSubmit` and `prepareFolder` ask the same function, so what is on screen
 * agrees with what a launch does. The panel for an existing worktree also reads the session atoms,
 * to tell how many sessions the chosen worktree has.
 */
import { useAtomValue } from 'jotai';
import { defaultWorktreePathForBranch, resolveWorktreeSessionCwd } from '../../shared/git/worktreePaths';
import { t } from '../../shared/language';
import { Choice, Message, SegmentedSwitch, TextField } from '../../ui';
import { sessionsAtom } from '../state/cells';
import { worktreeBranchLabel } from '../worktrees/factTexts';
import { mergeWorktreeSessions, summarizeWorktreeSessions } from '../worktrees/sessionCounts';
import { WorktreeFactsLine } from '../worktrees/WorktreeFactsLine';
import { companionSessionsAtom } from '../worktrees/worktreeWatch';
import {
  branchName,
  freeBranches,
  makesWorktree,
  type SessionPlacement,
  selectedWorktree,
  type WorktreeChoice,
} from './placement';
import './WorktreeFields.css';

interface WorktreeFieldsProps {
  /**
   * Only the repository kind fits: the panels read `overview` and `options`, which the folder and
   * error kinds do not have.
   */
  placement: Extract<SessionPlacement, { kind: 'repository' }>;
  projectPath: string;
  choice: WorktreeChoice;
  /**
   * Takes just the fields that change, to be merged into the current choice; a field that is left
   * out must keep its value.
   */
  onChange: (change: Partial<WorktreeChoice>) => void;
  /** The user chose an existing worktree: its branch and its name. */
  onPick: (branch: string, name: string) => void;
}

/** A new worktree for the session, or one that is there. */
export function WorktreeFields(props: WorktreeFieldsProps) {
  const { placement, choice, onChange } = props;
  // Without commits the segment for a new worktree is disabled and a message says why.
  const { hasCommits } = placement.options;
  // Not simply the opposite of `useExistingWorktree`: without commits this is false whatever the
  // flag says, so the switch and the panel both show the existing side.
  const isNew = makesWorktree(placement, choice);
  return (
    <div className="worktree-fields" data-testid="new-session-worktree-row">
      <div className="worktree-switches">
        <span className="ui-field-label">{t('worktree.field')}</span>
        <SegmentedSwitch
          label={t('worktree.field')}
          value={isNew ? 'new' : 'existing'}
          onChange={(value) => onChange({ useExistingWorktree: value === 'existing' })}
          segments={[
            {
              value: 'new',
              label: t('worktree.launch.new'),
              disabled: !hasCommits,
              testId: 'new-session-new-worktree-btn',
            },
            {
              value: 'existing',
              label: t('worktree.launch.existing'),
              testId: 'new-session-existing-worktree-btn',
            },
          ]}
        />
        {isNew && freeBranches(placement.options).length > 0 && (
          <SegmentedSwitch
            label={t('worktree.create.title')}
            value={choice.useExistingBranch ? 'existing' : 'new'}
            onChange={(value) => onChange({ useExistingBranch: value === 'existing' })}
            segments={[
              { value: 'new', label: t('worktree.create.modeNew'), testId: 'new-worktree-mode-new' },
              {
                value: 'existing',
                label: t('worktree.create.modeExisting'),
                testId: 'new-worktree-mode-existing',
              },
            ]}
          />
        )}
      </div>
      {!hasCommits && (
        <div data-testid="new-worktree-no-commits">
          <Message tone="ask">{t('worktree.create.noCommits')}</Message>
        </div>
      )}
      {isNew ? <NewWorktree {...props} /> : <ExistingWorktree {...props} />}
    </div>
  );
}

/**
 * The typed name and the picked branch are separate fields of the choice, so switching between the
 * two modes loses neither. An empty base stands for the checked-out commit and reaches the core as
 * undefined.
 */
function NewWorktree({ placement: { options }, choice, onChange }: WorktreeFieldsProps) {
  // A typed name comes back trimmed, so one of spaces alone counts as empty here, just as it does
  // in `canSubmit`.
  const branch = branchName(choice);
  // An empty branch gives an empty string instead of a folder made from no name. The path field
  // shows this default, and follows the branch, as long as `customWorktreePath` is undefined. Once
  // the user edits the field, even down to nothing, `??` keeps that text; a blank path is later
  // sent as undefined, which leaves the folder to the core.
  const defaultFolder = branch && defaultWorktreePathForBranch(options.repoRoot, branch);
  return (
    <div className="worktree-panel" data-testid="new-worktree-panel">
      {choice.useExistingBranch ? (
        <Choice
          label={t('worktree.create.existingBranchLabel')}
          value={choice.existingBranchName}
          onChange={(existingBranchName) => onChange({ existingBranchName })}
          data-testid="new-worktree-existing-branch-select"
        >
          {freeBranches(options).map((name) => (
            <option key={name}>{name}</option>
          ))}
        </Choice>
      ) : (
        <div className="field-pair">
          <TextField
            code
            label={t('worktree.create.branchLabel')}
            placeholder={t('worktree.create.branchPlaceholder')}
            spellCheck={false}
            autoCapitalize="off"
            value={choice.newBranchName}
            onChange={(newBranchName) => onChange({ newBranchName })}
            data-testid="new-worktree-branch-input"
          />
          <Choice
            label={t('worktree.create.baseLabel')}
            value={choice.baseRef}
            onChange={(baseRef) => onChange({ baseRef })}
            data-testid="new-worktree-base-select"
          >
            <option value="">{t('worktree.create.baseHead')}</option>
            {options.branches.map(({ name }) => (
              <option key={name}>{name}</option>
            ))}
          </Choice>
        </div>
      )}
      <TextField
        code
        label={t('worktree.create.pathLabel')}
        placeholder={defaultFolder}
        title={defaultFolder}
        spellCheck={false}
        autoCapitalize="off"
        value={choice.customWorktreePath ?? defaultFolder}
        onChange={(customWorktreePath) => onChange({ customWorktreePath })}
        data-testid="new-worktree-path-input"
      />
    </div>
  );
}

/**
 * Lists the worktrees of the placement, from which those not on disk have already been dropped.
 * When the selected path matches none of them, as after a correction to an empty path, an extra
 * empty option appears, so that the select does not seem to hold a worktree nobody chose.
 */
function ExistingWorktree({ placement, projectPath, choice, onChange, onPick }: WorktreeFieldsProps) {
  // The time of the scan is handed to the facts line as its present time, so ages are counted from
  // when the facts were gathered, not from the latest render.
  const { worktrees, companionSessions, scannedAtMs } = placement.overview;
  const here = useAtomValue(sessionsAtom);
  const there = useAtomValue(companionSessionsAtom);
  // Matched by exact path; undefined when the list has no such worktree.
  const chosen = selectedWorktree(placement, choice);
  // Sessions come from three places: this window's store, the companion atom, and the overview
  // itself. All are merged before counting, since the warning below rests on the total.
  const sessions = mergeWorktreeSessions(mergeWorktreeSessions(here, there), companionSessions);
  // Without a chosen worktree this is undefined too, and the folder, facts and warnings below are
  // left out.
  const summary = chosen && summarizeWorktreeSessions(chosen.path, worktrees, sessions);
  return (
    <div className="worktree-panel">
      <Choice
        aria-label={t('worktree.launch.existing')}
        value={choice.selectedWorktreePath}
        onChange={(selectedWorktreePath) => {
          // The path goes up on its own first; `onPick` then passes on the branch label and name
          // as a separate event.
          onChange({ selectedWorktreePath });
          // Looked up by the new path, because `chosen` still belongs to the render before this
          // change. The empty option finds nothing and so does not call `onPick`.
          const picked = worktrees.find(({ path }) => path === selectedWorktreePath);
          if (picked) onPick(worktreeBranchLabel(picked), picked.name);
        }}
        data-testid="new-session-worktree-select"
      >
        {!chosen && <option value="">{t('worktree.launch.chooseExisting')}</option>}
        {worktrees.map((worktree) => (
          <option key={worktree.path} value={worktree.path}>
            {worktree.name} · {worktreeBranchLabel(worktree)}
          </option>
        ))}
      </Choice>
      {chosen && summary && (
        <>
          <code className="worktree-folder">{resolveWorktreeSessionCwd(projectPath, worktrees, chosen)}</code>
          <WorktreeFactsLine facts={chosen} summary={summary} nowMs={scannedAtMs} />
          {!chosen.hasProjectSubfolder && (
            <div data-testid="new-session-worktree-subfolder-fallback">
              <Message tone="ask">{t('worktree.subfolderMissing', { path: chosen.path })}</Message>
            </div>
          )}
          {summary.total > 0 && (
            <div data-testid="new-session-worktree-warning">
              <Message tone="ask">{t('worktree.warn.sessions', { count: summary.total })}</Message>
            </div>
          )}
          <p className="ui-field-note">{t('worktree.note')}</p>
        </>
      )}
    </div>
  );
}
