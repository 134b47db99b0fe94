/*
 * Lays out the result of a folder scan: a title with the registration state, a list of facts, the
 * portability warnings and the files an import would touch. It only displays the Inspection it is
 * given and changes nothing. The planned actions arrive as short codes, which are turned into
 * translated words at the end.
 */
import { CircleCheck, FolderSync, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Inspection } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import { Tag, tooltip } from '../../ui';
import { stackLabel } from '../page/stacks';
import { projectTypeName } from '../projects/projectFacts';

/** What a scan has found in a folder, and what an import would write there. */
export function InspectionPreview({ found }: { found: Inspection }) {
  // Label and value pairs, shown in this order. The label doubles as the React key, so two rows
  // must not share one. With no detected peripherals the join gives an empty string, and the row
  // remains with an empty value.
  const facts: [string, ReactNode][] = [
    [say('Project Type'), `${projectTypeName(found.project_type)} · ${stackLabel(found.lang)}`],
    [say('Build system'), found.build_system],
    [say('Source files'), found.source_files_count],
    [say('Runs on'), `${found.recommended_profile} · ${found.recommended_abi}`],
    [say('Peripherals'), found.detected_peripherals.join(', ')],
  ];
  // The tag beside the title depends on already_registered alone; the portability warnings have a
  // section of their own and do not alter it. Warning texts and file names are used as keys, so
  // each should occur once in its list.
  return (
    <>
      <h3 className="inspection-title">
        {say('Scan Results (Decision Tree: {branch})', { branch: found.branch })}
        {found.already_registered ? (
          <Tag tone="run" icon={<FolderSync />}>
            {say('Already registered · Import will update the harness')}
          </Tag>
        ) : (
          <Tag tone="ok" icon={<CircleCheck />}>
            {say('Safe to Import')}
          </Tag>
        )}
      </h3>
      <dl className="hub-facts">
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <h4>{say('Hardware and Cross-compilation Portability Audit:')}</h4>
      {found.portability_warnings.length === 0 ? (
        <p className="hub-note">
          {say('No conflicting x86 / other-board paths or headless display requirements detected.')}
        </p>
      ) : (
        <ul className="inspection-warnings">
          {found.portability_warnings.map((warning) => (
            <li key={warning}>
              <TriangleAlert aria-hidden="true" />
              {warning}
            </li>
          ))}
        </ul>
      )}
      <h4>{say('Pelm files to add / merge (existing source files are preserved):')}</h4>
      <ul className="planned-files">
        {found.planned_file_actions.map(({ file, action, detail }) => (
          <li key={file} {...tooltip(detail)}>
            <code>{file}</code>
            <span>{actionName(action)}</span>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * The parameter type is taken from Inspection, so the codes are declared in one place. The switch
 * has no default: with strict null checks on, a code added there makes the compiler complain here
 * until it gets a word.
 */
function actionName(action: Inspection['planned_file_actions'][number]['action']): string {
  switch (action) {
    case 'create':
      return say('new');
    case 'update':
      return say('updated');
    case 'merge':
      return say('merged');
    // For a file that the import leaves as it is, unlike 'merge' and 'update', which are listed as
    // changes to it.
    case 'preserve':
      return say('kept');
    case 'skip':
      return say('left out');
  }
}
