/*
 * Shows the two skip options of an import and, below them, the state of the folder scan. The tick
 * boxes write straight into the project form through onChange, while the scan is only read here.
 * It is started elsewhere and shows up as a running notice, a preview of the findings or a hint on
 * how to begin.
 */
import { say } from '../../shared/language';
import { TickBox, Working } from '../../ui';
import { RichText } from '../frame/RichText';
import { InspectionPreview } from './InspectionPreview';
import type { ProjectForm } from './projectForm';
import type { Scan } from './useScan';

interface ImportOptionsProps {
  /**
   * Only skipDocs and skipSkill are read. Both are phrased as omissions, so a ticked box means
   * that fewer files are written.
   */
  form: ProjectForm;
  scan: Scan;
  /**
   * Each box reports its own field alone, so the parent has to merge the change rather than
   * replace the form with it.
   */
  onChange: (changes: Partial<ProjectForm>) => void;
}

/** What an import leaves out of the folder, and what a scan has found in it. */
export function ImportOptions({ form, scan, onChange }: ImportOptionsProps) {
  // The aria-live box stays mounted while its content changes from hint to progress to result.
  // That lets a screen reader announce the change; a live region that is inserted together with
  // its text is often not read out.
  return (
    <div className="ui-form" data-tour-target="import-project-options">
      <fieldset id="importSkipInjectionBox" className="import-skips">
        <legend>{say('Import File Injection Options')}</legend>
        <TickBox
          id="chkSkipInjectDocs"
          name="skip_docs"
          checked={form.skipDocs}
          onChange={(skipDocs) => onChange({ skipDocs })}
        >
          <RichText
            text={say('Skip Documentation Injection (skip documentation library and {file})')}
            parts={{ file: <code>AGENTS.md</code> }}
          />
          <span className="hub-note">
            <RichText
              text={say('Do not write {docs}, {manifest} or modify {agents} / {claude}')}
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
          {say('Skip Project, Feature Module, and Board Skills')}
          <span className="hub-note">
            <RichText
              text={say('Do not write {skills} and {profile}')}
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

/**
 * Picks one of three views, and the order of the tests matters because a scan can be running while
 * an earlier result is still held.
 */
function ScanState({ scan: { isScanning, found } }: { scan: Scan }) {
  // Tested first so that a repeated scan shows its progress instead of findings that may belong to
  // another path.
  if (isScanning) {
    return (
      <Working>
        {say(
          'Scanning project structure, Cargo/Go/CMake/Makefile/Kbuild/DTS build systems, and peripheral compatibility…',
        )}
      </Working>
    );
  }
  if (found) return <InspectionPreview found={found} />;
  // Reached when no scan is running and none has left a result, which covers a freshly opened
  // import.
  return (
    <span className="hub-note">
      {say('Use Browse to select an existing project folder, or enter a path and click Scan.')}
    </span>
  );
}
