/*
 * Draws the results of a board test as a table with one row per language, under a heading with the
 * given name and the board model.
 */
import { t } from '../../../shared/language';
import type { LanguageTests } from './answers';

/** How the verification programs of each language did on the board. */
export function LanguageTestTable({ tests, name }: { tests: LanguageTests; name: string }) {
  // A digest is shown only if it matched, cut to 16 characters. In the last column an error takes
  // precedence; without one, the LED target and its readback are joined, so 'led0' and 'on' become
  // "led0 = on", and if one is missing the other stands without the equals sign. Rows are keyed by
  // language, so each language may occur once in the results.
  return (
    <div id="langDeployResultBox">
      <h3>
        {t('ui.c5dd3b47e6e2', {
          p0: name,
          board: tests.board_model ?? '–',
        })}
      </h3>
      <table className="hub-table">
        <thead>
          <tr>
            <th>{t('ui.a4fe65264ef7')}</th>
            <th>{t('ui.230508e2ac1f')}</th>
            <th>{t('ui.9bb1cd60de40')}</th>
            <th>{t('ui.421e7fa5eff1')}</th>
          </tr>
        </thead>
        <tbody>
          {tests.results.map((test) => (
            <tr key={test.lang}>
              <td>{test.lang}</td>
              <td>
                {test.binary_name} <code>{test.build_command}</code>
              </td>
              <td>{test.sha256_matched ? <code>{test.target_sha256?.slice(0, 16)}…</code> : '–'}</td>
              <td>
                {test.error ??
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
