/*
 * Shows one row for each boot component, or a waiting sign or an error message, depending on what
 * the boot atom holds. It starts no work itself: a row's button passes the component key to the
 * caller, which also says when the buttons are disabled.
 */
import { useAtomValue } from 'jotai';
import { t } from '../../../shared/language';
import { Message, Tag, Working } from '../../../ui';
import type { BootComponent } from './answers';
import { BoardButton } from './BoardButton';
import { boardLinkGapAtom, bootAtom } from './BoardSetup';

interface BootTableProps {
  isBusy: boolean;
  onRedeploy: (component: string) => void;
}

/** What lies on the board now, beside what should and what is saved. */
export function BootTable({ isBusy, onRedeploy }: BootTableProps) {
  const boot = useAtomValue(bootAtom);
  const hasGap = useAtomValue(boardLinkGapAtom) !== undefined;
  // With a gap in the board link the box stays in the page but empty, so neither a reading left in
  // bootAtom nor a waiting sign is shown.
  if (hasGap) return <div id="bootTableBox" />;
  // The `in` checks tell the error answer from the one with components and narrow the type for
  // each branch. Whether an image is the official one is taken from the answer, not compared here;
  // the digest is cut to its first 12 characters for reading only, and a dash stands for a missing
  // one.
  return (
    <div id="bootTableBox">
      {!boot && <Working>{t('ui.bebd2605ab35')}</Working>}
      {boot && 'error' in boot && <Message tone="err">{t('ui.695ebd460eda', { p0: boot.error })}</Message>}
      {boot && 'components' in boot && (
        <table className="hub-table">
          <thead>
            <tr>
              <th>{t('ui.ce54f0e22dbb')}</th>
              <th>{t('ui.e5ea7d32670a')}</th>
              <th>{t('ui.1af851907331')}</th>
              <th>{t('ui.c4f1cb9e81d1')}</th>
              <th>{t('ui.58460de8d192')}</th>
              <th>{t('ui.ff8059dc6752')}</th>
            </tr>
          </thead>
          <tbody>
            {boot.components.map((component) => (
              <tr key={component.key}>
                <td>{component.key}</td>
                <td>
                  <code>{component.target_path}</code>
                </td>
                <td>{component.size.toLocaleString()}</td>
                <td>
                  <code>{component.live_sha256?.slice(0, 12) ?? '–'}</code>{' '}
                  <Tag tone={component.matches_official ? 'ok' : 'ask'}>
                    {component.matches_official ? t('ui.e18f75e51404') : t('ui.c3314b34ab26')}
                  </Tag>
                </td>
                <td>{backupText(component)}</td>
                <td>
                  <BoardButton disabled={isBusy} onClick={() => onRedeploy(component.key)}>
                    {t('ui.eff235fee277')}
                  </BoardButton>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </div>
  );
}

/**
 * A flag that is not set leaves a falsy entry, which the filter drops. Two ready backups give both
 * texts with a dot between them, one gives its text alone.
 */
function backupText({ target_backup_ready, host_backup_ready }: BootComponent): string {
  const places = [
    target_backup_ready && t('ui.978354db0c00'),
    host_backup_ready && t('ui.4a823118b9ba'),
  ].filter(Boolean);
  // Joining an empty list gives an empty string, so `||` is needed here; `??` would let it through
  // and leave the cell blank.
  return places.join(' · ') || t('ui.ee65b4462939');
}
