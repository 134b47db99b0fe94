/*
 * Leads through a clean-up in one dialog: scan, choose, clean, and read the outcome. `useCleanGit`
 * holds the state and does the work, and `activity` decides what is shown. While loading there is
 * only the progress; while executing the list stays in view but disabled, and the dialog is
 * locked. The selection goes from the hook to `Candidates` and back, and `requestFor` turns it
 * into what would really be done. A finished run shows its outcome above the list.
 */
import { RefreshCw, Trash2 } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { CleanGitInspection, CleanGitResult } from '../../../shared/git/cleanGit';
import { say, t } from '../../../shared/language';
import { Button, Dialog, Message, Tag, tooltip } from '../../../ui';
import { Candidates } from './Candidates';
import './cleanGit.css';
import { CleanGitProgressPanel } from './CleanGitProgressPanel';
import { formatCompactWorktreePath } from './compactPath';
import { hasAnyRemovableCandidates, requestFor, totalActionCount } from './selection';
import { type CleanGitCore, useCleanGit } from './useCleanGit';

interface CleanGitModalProps {
  core: CleanGitCore;
  projectName: string;
  projectPath: string;
  /**
   * Called once `execute` has finished, without a look at `result.ok`, so it also follows a run
   * that achieved only part of its work.
   */
  onCleaned: () => void;
  onClose: () => void;
}

/** Shows what a repository no longer needs. Its red button is the only confirmation. */
export function CleanGitModal({ core, projectName, projectPath, onCleaned, onClose }: CleanGitModalProps) {
  const { activity, inspection, selection, setSelection, progress, result, inspect, execute } = useCleanGit(
    core,
    projectPath,
  );
  const isLoading = activity === 'loading';
  const isExecuting = activity === 'executing';
  // Undefined both before the first scan has answered and for a folder that is no repository. Once
  // loading is over, either case shows the error message in place of the list.
  const scan = inspection?.isGitRepo ? inspection : undefined;
  // Counts the actions of the request, not the raw ticks, so the number on the red button matches
  // what will be asked for. At 0 the button is disabled.
  const count = scan ? totalActionCount(requestFor(scan, selection)) : 0;
  // True when a finished scan offers nothing to remove, or when there is no repository. While
  // loading it is false, so the red button is already in its place, though disabled.
  const showOnlyCloseButton = !isLoading && !(scan && hasAnyRemovableCandidates(scan));

  // Enter must never clean by accident, and a button that was disabled has lost the focus.
  const closeButton = useRef<HTMLButtonElement>(null);
  // Runs on opening and at each change of `activity`, after React has updated the page. When a run
  // ends, the button is therefore enabled again and can take the focus. If the focus is inside the
  // guide it stays there, so that nobody is interrupted while typing.
  useEffect(() => {
    const isAskingGuide = document.activeElement?.closest('[data-top-layer-guide]');
    if (!activity && !isAskingGuide) closeButton.current?.focus();
  }, [activity]);

  // Used for the scan as well as for the cleaning. During the first scan there is no inspection
  // yet, hence the empty root.
  const progressPanel = (fallbackLabel: string) => (
    <CleanGitProgressPanel
      progress={progress}
      fallbackLabel={fallbackLabel}
      repoRoot={inspection?.repoRoot ?? ''}
    />
  );
  return (
    <Dialog
      id="cleanGitDialog"
      className="clean-git"
      width="form"
      icon={<Trash2 />}
      title={t('gitClean.title', { project: projectName || say('Workspace') })}
      closeLabel={t('gitClean.close')}
      locked={isExecuting}
      onClose={onClose}
      tools={
        scan && (
          <div className="clean-git-line clean-git-tools">
            <Tag>{t('gitClean.base', { ref: scan.baseRef })}</Tag>
            <Button
              look="plain"
              size="small"
              icon={<RefreshCw />}
              tooltip={t('gitClean.refreshHint')}
              disabled={!!activity}
              onClick={() => void inspect()}
            >
              {isLoading ? t('gitClean.scanning') : say('Refresh')}
            </Button>
          </div>
        )
      }
      footerStart={
        <span className="clean-git-note">
          {showOnlyCloseButton ? t('gitClean.dismiss') : t('gitClean.selectionHint')}
        </span>
      }
      footer={
        <>
          <Button
            ref={closeButton}
            data-autofocus
            look={showOnlyCloseButton ? 'primary' : 'default'}
            disabled={isExecuting}
            onClick={onClose}
          >
            {showOnlyCloseButton || result ? say('Close') : say('Cancel')}
          </Button>
          {!showOnlyCloseButton && (
            <Button
              look="delete"
              icon={<Trash2 />}
              busy={isExecuting}
              disabled={isLoading || count === 0}
              onClick={() => void execute().then(onCleaned)}
            >
              {isExecuting ? t('gitClean.cleaning') : t('gitClean.cleanSelected', { count })}
            </Button>
          )}
        </>
      }
    >
      {isLoading && progressPanel(t('gitClean.loading').replace(/(…|\.\.\.)$/, ''))}
      {!isLoading && !scan && <Message tone="err">{inspection?.error || t('gitClean.notRepo')}</Message>}
      {!isLoading && scan && (
        <div className="clean-git-repository">
          <RepositoryLine scan={scan} />
          {isExecuting && progressPanel('Cleaning selected items')}
          {result && <Outcome result={result} repoRoot={scan.repoRoot} />}
          <Candidates scan={scan} selection={selection} onSelect={setSelection} disabled={isExecuting} />
        </div>
      )}
    </Dialog>
  );
}

/**
 * Tells how current the comparison is: either the remote was fetched, or the scan's warning says
 * why not, with a general note about local refs if it gave none.
 */
function RepositoryLine({ scan }: { scan: CleanGitInspection }) {
  return (
    <div className="clean-git-line clean-git-note">
      <span>
        {t('gitClean.repo')}{' '}
        <code {...tooltip(scan.repoRoot)}>{formatCompactWorktreePath(scan.repoRoot, '')}</code>
      </span>
      {scan.fetchedRemote ? (
        <span className="clean-git-ok">{t('gitClean.synced')}</span>
      ) : (
        <span>{scan.fetchWarning || t('gitClean.localRefs')}</span>
      )}
    </div>
  );
}

function Outcome({ result, repoRoot }: { result: CleanGitResult; repoRoot: string }) {
  // The new names are the placeholders that the `gitClean.result` text is given. An error replaces
  // that summary, but the log is still listed below it, so the steps taken before the failure can
  // be read.
  const {
    logs,
    error,
    removedWorktrees: worktrees,
    deletedBranches: branches,
    cleanedRuntimeFiles: files,
  } = result;
  // The list may have been scrolled far down when the button was pressed.
  const box = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new result is brought into view
  useEffect(() => void box.current?.scrollIntoView({ block: 'center' }), [result]);
  // Log entries are keyed by kind and target together, which relies on each pair occurring once in
  // a result.
  return (
    <div ref={box}>
      <Message tone={result.ok ? 'ok' : 'ask'} className="clean-git-outcome">
        {error ? t('gitClean.failed', { error }) : t('gitClean.result', { worktrees, branches, files })}
        {logs.length > 0 && (
          <details>
            <summary>{t('gitClean.logs', { count: logs.length })}</summary>
            <ul>
              {logs.map(({ kind, target, ok, message }) => (
                <li key={`${kind} ${target}`}>
                  <b className={ok ? 'clean-git-ok' : 'clean-git-skipped'}>
                    {ok ? t('gitClean.pass') : t('gitClean.skip')}
                  </b>{' '}
                  <code>{formatCompactWorktreePath(target, repoRoot)}</code> — {message}
                </li>
              ))}
            </ul>
          </details>
        )}
      </Message>
    </div>
  );
}
