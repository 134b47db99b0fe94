/*
 * Draws the state of the boot images as a table with a redeploy button in each row. The state
 * comes from a shared atom, while the busy flag and the action come from the parent, so this table
 * starts no work of its own.
 */
import { useAtomValue } from 'jotai';
import type { BootComponent } from '../../shared/answers/board';
import { say } from '../../shared/language';
import { Button, Message, Tag, Working } from '../../ui';
import { bootAtom } from './boardSetup';

interface BootTableProps {
  isBusy: boolean;
  /**
   * Receives the row's component key, not its label or path.
   */
  onRedeploy: (component: string) => void;
}

/** What lies on the board now, beside what should and what is saved. */
export function BootTable({ isBusy, onRedeploy }: BootTableProps) {
  // Nothing yet means the status is still being read. After that, the presence of "error" or
  // "components" decides between the message and the table. In a row, a missing checksum shows as
  // a dash, and one that differs from the official image is marked as custom, not as an error.
  const boot = useAtomValue(bootAtom);
  return (
    <div id="bootTableBox">
      {!boot && <Working>{say('Reading bootloader and kernel status…')}</Working>}
      {boot && 'error' in boot && (
        <Message tone="err">
          {say('Cannot read bootloader / kernel status: {p0}', { p0: boot.error })}
        </Message>
      )}
      {boot && 'components' in boot && (
        <table className="hub-table">
          <thead>
            <tr>
              <th>{say('Component')}</th>
              <th>{say('Target Path')}</th>
              <th>{say('Size')}</th>
              <th>{say('Current SHA-256 and Status')}</th>
              <th>{say('Golden Backup')}</th>
              <th>{say('Actions')}</th>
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
                    {component.matches_official ? say('Official GP SHA-256') : say('Custom / Modified')}
                  </Tag>
                </td>
                <td>{backupText(component)}</td>
                <td>
                  <Button size="small" disabled={isBusy} onClick={() => onRedeploy(component.key)}>
                    {say('Re-deploy')}
                  </Button>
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
 * Names the places that hold a copy: "Target · Host" for both, "Host" for that one alone. With
 * neither, the joined text is empty and the fallback is shown.
 */
function backupText({ target_backup_ready, host_backup_ready }: BootComponent): string {
  const places = [target_backup_ready && say('Target'), host_backup_ready && say('Host')].filter(Boolean);
  return places.join(' · ') || say('Not Backed Up');
}
