/*
 * Lays out one row per tested language from the results it is given and keeps no state. A row's
 * colour comes from toneOf, and its last cell shows the most telling text at hand: an error first,
 * then a deployment note, then the LED values.
 */
import type { LanguageTest, LanguageTests } from '../../shared/answers/board';
import { say } from '../../shared/language';
import { Tag } from '../../ui';

/** How the verification programs of each language did on the board. */
export function LanguageTestTable({ tests, name }: { tests: LanguageTests; name: string }) {
  // The ?? chain moves on only at null or undefined. With neither error nor note, a target of
  // "green" and a readback of "1" read "green = 1"; if one of them is missing, the other stands
  // without the equals sign.
  return (
    <div id="langDeployResultBox">
      <h3>
        {say('Hardware Cross-compilation and Deployment Results ({p0} · {board})', {
          p0: name,
          board: tests.board_model || '–',
        })}
      </h3>
      <table className="hub-table">
        <thead>
          <tr>
            <th>{say('Language')}</th>
            <th>{say('ARM64 Binary and Build Command')}</th>
            <th>{say('Deployment SHA-256 Verification')}</th>
            <th>{say('Target Hardware Control and Readback')}</th>
          </tr>
        </thead>
        <tbody>
          {tests.results.map((test) => (
            <tr key={test.lang}>
              <td>
                <Tag tone={toneOf(test)}>{test.lang}</Tag>
              </td>
              <td>
                {test.binary_name} <code>{test.build_command}</code>
              </td>
              <td>{test.sha256_matched ? <code>{test.target_sha256?.slice(0, 16)}…</code> : '–'}</td>
              <td>
                {test.error ??
                  test.deploy_note ??
                  [test.hardware_verification?.led_target, test.hardware_verification?.led_active_readback]
                    .filter(Boolean)
                    .join(' = ')}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/** A program that was only built has proved nothing yet. */
function toneOf({ ok, deploy_note }: LanguageTest) {
  // Failure is tested first, so a result with ok false and a note is still 'err'.
  if (!ok) return 'err';
  return deploy_note ? 'idle' : 'ok';
}
