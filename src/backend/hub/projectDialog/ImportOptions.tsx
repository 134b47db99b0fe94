/*
 * Shows the part of the project dialog that only an import has: two tick boxes that opt out of
 * writing files, and below them the state of the folder scan. Nothing is stored here: a tick goes
 * to the parent as a change of one field, and the scan comes in with its progress and result. The
 * inspection box is a polite live region, so screen readers can announce the move from hint to
 * progress to result.
 */
import { t } from '../../../shared/language';
import { TickBox, Working } from '../../../ui';
import { RichText } from '../frame/RichText';
import { InspectionPreview } from './InspectionPreview';
import type { ProjectForm } from './projectForm';
import type { Scan } from './useScan';

interface ImportOptionsProps {
  form: ProjectForm;
  scan: Scan;
  /**
   * Receives only the changed field, such as { skipDocs: true }. The parent has to merge it, since
   * replacing the form with it would lose everything else.
   */
  onChange: (changes: Partial<ProjectForm>) => void;
}

/** What an import leaves out of the folder, and what a scan has found in it. */
export function ImportOptions({ form, scan, onChange }: ImportOptionsProps) {
  return (
    <div className="ui-form" data-tour-target="import-project-options">
      <fieldset id="importSkipInjectionBox" className="import-skips">
        <legend>{t('ui.c673cb40991c')}</legend>
        <TickBox
          id="chkSkipInjectDocs"
          name="skip_docs"
          checked={form.skipDocs}
          onChange={(skipDocs) => onChange({ skipDocs })}
        >
          <RichText text={t('ui.aedbfcff1f3f')} parts={{ file: <code>AGENTS.md</code> }} />
          <span className="hub-note">
            <RichText
              text={t('ui.e4f26d3dba86')}
              parts={{
                docs: <code>.agents/docs/*</code>,
                manifest: <code>.agents/doc-manifest.json</code>,
                agents: <code>AGENTS.md</code>,
                claude: <code>CLAUDE.md</code>,
              }}
            />
          </span>
        </TickBox>
        <TickBox
          id="chkSkipInjectSkill"
          name="skip_skill"
          checked={form.skipSkill}
          onChange={(skipSkill) => onChange({ skipSkill })}
        >
          {t('ui.7d60a835aad8')}
          <span className="hub-note">
            <RichText
              text={t('ui.2f0e29615f56')}
              parts={{
                skills: <code>.agents/skills/*</code>,
                profile: <code>.agents/hardware-profile.json</code>,
              }}
            />
          </span>
        </TickBox>
      </fieldset>
      <div id="importInspectionBox" className="inspection" aria-live="polite">
        <ScanState scan={scan} />
      </div>
    </div>
  );
}

function ScanState({ scan: { isScanning, found } }: { scan: Scan }) {
  // Tested before found, because the result of an earlier scan of the same folder stays set while
  // a new one runs. In the other order the old findings would hide the progress.
  if (isScanning) {
    return <Working>{t('ui.4ea197c1512d')}</Working>;
  }
  if (found) return <InspectionPreview found={found} />;
  // Reached before the first scan, after a failed one, and once the path is edited away from the
  // scanned folder, since useScan then withholds its result.
  return <span className="hub-note">{t('ui.76c6b809e9e1')}</span>;
}
