/*
 * Draws the result of a repository scan as groups of rows with tick boxes. It keeps no state:
 * every tick builds a whole new selection and hands it to `onSelect`, and the parent passes it
 * back in for the next drawing. Worktree ticks go through `withWorktrees`, which gets the scan
 * too, while branch ticks change only the list of names. Worktrees that may not be removed use the
 * same row, but fixed and folded away.
 */
import { FolderGit2, GitBranch } from 'lucide-react';
import type { ReactNode } from 'react';
import type {
  CleanGitBranch,
  CleanGitInspection,
  CleanGitWorktree,
  WorktreeSyncState,
} from '../../../shared/git/cleanGit';
import { say, t } from '../../../shared/language';
import { classNames, Disclosure, Message, Tag, TickBox, type Tone } from '../../../ui';
import { formatCompactWorktreePath } from './compactPath';
import {
  hasAnyRemovableCandidates,
  removableWorktrees,
  type Selection,
  selectableBranches,
  withBranches,
  withWorktrees,
} from './selection';

interface ListProps {
  scan: CleanGitInspection;
  selection: Selection;
  /**
   * Receives the complete next selection, not the difference.
   */
  onSelect: (selection: Selection) => void;
}

/** All that a scan found: what may go, with its tick boxes, and folded away what stays. */
export function Candidates({ disabled, ...list }: ListProps & { disabled: boolean }) {
  // `list` goes on to each row as it is. `disabled` stays out of it, because the fieldset switches
  // off the form controls inside it at once.
  const { scan, selection, onSelect } = list;
  const removable = removableWorktrees(scan);
  const protectedWorktrees = scan.worktrees.filter((row) => !row.removable);
  // Worked out anew from the scan and the current selection on each drawing. The heading's count,
  // its ticks and the rows all use this one list, so ticking "all" cannot include a branch whose
  // row is fixed.
  const selectable = selectableBranches(scan, selection);
  // These files share a single tick: they are cleaned together or not at all.
  const files = scan.runtimeDebugFiles;
  const worktreeRows = (rows: CleanGitWorktree[]) =>
    rows.map((row) => <WorktreeRow key={row.path} row={row} {...list} />);
  return (
    <fieldset className="clean-git-repository" disabled={disabled}>
      {!hasAnyRemovableCandidates(scan) && (
        <Message tone="ok">
          <b>{t('gitClean.alreadyClean')}</b>
          <p>{t('gitClean.nothingToClean')}</p>
        </Message>
      )}
      {removable.length > 0 && (
        <Group
          icon={<FolderGit2 />}
          title={t('gitClean.worktrees', { count: removable.length })}
          allLabel={t('gitClean.selectWorktrees', { count: removable.length })}
          ticks={removable.map(({ path }) => selection.worktrees.includes(path))}
          onAll={(ticked) => onSelect(withWorktrees(scan, selection, removable, ticked))}
        >
          {worktreeRows(removable)}
        </Group>
      )}
      {scan.mergedBranches.length > 0 && (
        <Group
          icon={<GitBranch />}
          title={t('gitClean.branches', { count: scan.mergedBranches.length })}
          allLabel={t('gitClean.selectBranches', { count: selectable.length })}
          ticks={selectable.map((name) => selection.branches.includes(name))}
          onAll={(ticked) => onSelect({ ...selection, branches: ticked ? selectable : [] })}
        >
          {scan.mergedBranches.map((row) => (
            <BranchRow key={row.name} row={row} isSelectable={selectable.includes(row.name)} {...list} />
          ))}
        </Group>
      )}
      {files.length > 0 && (
        <div className="clean-git-rows">
          <Row
            name={t('gitClean.runtimeFiles', { count: files.length })}
            badge={<Tag tone="ask">{t('gitClean.debugCache')}</Tag>}
            checked={selection.cleanRuntime}
            onChange={(cleanRuntime) => onSelect({ ...selection, cleanRuntime })}
          >
            {files.join(', ')}
          </Row>
        </div>
      )}
      {protectedWorktrees.length > 0 && (
        <Disclosure title={t('gitClean.protected', { count: protectedWorktrees.length })}>
          <div className="clean-git-rows">{worktreeRows(protectedWorktrees)}</div>
        </Disclosure>
      )}
    </fieldset>
  );
}

interface GroupProps {
  icon: ReactNode;
  title: string;
  allLabel: string;
  /** Of each member that can be ticked, whether it is. */
  ticks: boolean[];
  /**
   * Gets the state wanted for the whole group: true ticks all members, false clears them.
   */
  onAll: (ticked: boolean) => void;
  children: ReactNode;
}

function Group({ icon, title, allLabel, ticks, onAll, children }: GroupProps) {
  // [true, true] gives a ticked box, [true, false] a mixed one and [false, false] an empty one.
  // `every` is also true for an empty list, which is why the box is left out when there is nothing
  // to tick, as when every merged branch is in use.
  const isAll = ticks.every(Boolean);
  return (
    <section>
      <div className="clean-git-line clean-git-heading">
        <h3>
          {icon}
          {title}
        </h3>
        {ticks.length > 0 && (
          <TickBox checked={isAll} mixed={!isAll && ticks.some(Boolean)} onChange={onAll}>
            {allLabel}
          </TickBox>
        )}
      </div>
      <div className="clean-git-rows">{children}</div>
    </section>
  );
}

/**
 * The record must name every sync state, so a new one does not compile until it has a tone here.
 */
const TONES: Record<WorktreeSyncState, Tone> = {
  main: 'idle',
  current_project: 'idle',
  merged: 'ok',
  pushed: 'ok',
  detached_safe: 'ok',
  unpushed: 'ask',
  prunable: 'ask',
  dirty: 'err',
  locked: 'err',
};

function WorktreeRow({ row, scan, selection, onSelect }: ListProps & { row: CleanGitWorktree }) {
  const path = formatCompactWorktreePath(row.path, scan.repoRoot);
  // For "a/b" the last slash is at 1, so the name starts at 2: "a/" is drawn as the parent and "b"
  // as the name. Without a slash, -1 + 1 gives 0 and the whole path is the name.
  const nameStart = path.lastIndexOf('/') + 1;
  // Also decides on the warning about an open terminal, which appears only once the worktree is
  // ticked.
  const isTicked = selection.worktrees.includes(row.path);
  return (
    <Row
      name={
        <>
          <span className="clean-git-parent">{path.slice(0, nameStart)}</span>
          {path.slice(nameStart)}
        </>
      }
      badge={<Tag tone={TONES[row.syncState]}>{row.statusLabel}</Tag>}
      tooltip={row.path}
      isFixed={!row.removable}
      checked={isTicked}
      onChange={(ticked) => onSelect(withWorktrees(scan, selection, [row], ticked))}
    >
      {row.branch ?? 'detached HEAD'} · <code>{row.shortHead}</code> · {row.detail}
      {isTicked && row.hasActiveTerminal && (
        <>
          {' · '}
          <b className="clean-git-skipped">
            {say('It will be skipped unless that terminal is closed first.')}
          </b>
        </>
      )}
    </Row>
  );
}

function BranchRow({
  row,
  isSelectable,
  scan,
  selection,
  onSelect,
}: ListProps & { row: CleanGitBranch; isSelectable: boolean }) {
  // False for a branch that can be ticked. In that case, or if the path comes out empty, the
  // second line falls back to the row's own detail.
  const path = !isSelectable && formatCompactWorktreePath(row.checkedOutInWorktree ?? '', scan.repoRoot);
  // A fixed row is never drawn as ticked, even if its name is still in the selection.
  return (
    <Row
      name={row.name}
      badge={isSelectable ? <Tag tone="ok">{t('gitClean.merged')}</Tag> : <Tag>{t('gitClean.inUse')}</Tag>}
      isFixed={!isSelectable}
      checked={isSelectable && selection.branches.includes(row.name)}
      onChange={(ticked) => onSelect(withBranches(selection, [row.name], ticked))}
    >
      <code>{row.shortHead}</code> · {path ? t('gitClean.checkWorktree', { path }) : row.detail}
    </Row>
  );
}

interface RowProps {
  name: ReactNode;
  badge: ReactNode;
  tooltip?: string;
  /** It cannot be ticked. */
  isFixed?: boolean;
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** The second line. */
  children: ReactNode;
}

/**
 * What remains in `box` (the tick, its handler and the tooltip) goes straight to the tick box.
 * `isFixed` blocks just this row, independently of the fieldset around the list.
 */
function Row({ name, badge, isFixed, children, ...box }: RowProps) {
  return (
    <TickBox
      {...box}
      disabled={isFixed}
      className={classNames('clean-git-row', box.checked && 'ticked', isFixed && 'fixed')}
    >
      <span className="clean-git-line">
        <span className="clean-git-name">{name}</span>
        {badge}
      </span>
      <span className="clean-git-note">{children}</span>
    </TickBox>
  );
}
