/*
 * Turns the result of a folder scan into a read-only summary: branch and registration state, a
 * list of facts, portability warnings, and the files an import would touch. Everything is derived
 * from the one result on each render, without state or callbacks. The action of a planned file is
 * translated by a helper, and its detail appears as a tooltip.
 */
import { CircleCheck, FolderSync, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { t } from '../../../shared/language';
import { Tag, tooltip } from '../../../ui';
import type { Inspection } from '../page/answers';
import { stackLabel } from '../page/stacks';
import { projectTypeName } from '../projects/projectFacts';

/** What a scan has found in a folder, and what an import would write there. */
export function InspectionPreview({ found }: { found: Inspection }) {
  // Pairs of label and value in the order shown. The label is also the React key below, so no two
  // facts may share a translated label. Peripherals are joined, so ['uart', 'i2c'] reads 'uart,
  // i2c', and an empty list leaves the row in place with a blank value.
  const facts: [string, ReactNode][] = [
    [t('ui.8f00331ea2d6'), `${projectTypeName(found.project_type)} · ${stackLabel(found.lang)}`],
    [t('ui.797f5735e524'), found.build_system],
    [t('ui.fa125556f136'), found.source_files_count],
    [t('ui.88a550e0f44e'), `${found.recommended_profile} · ${found.recommended_abi}`],
    [t('ui.4fff332008a6'), found.detected_peripherals.join(', ')],
  ];
  // An empty list of warnings is replaced by a note, while an empty list of planned files leaves
  // just its heading.
  return (
    <>
      <h3 className="inspection-title">
        {t('ui.0a1335c44d01', { branch: found.branch })}
        {found.already_registered ? (
          <Tag tone="run" icon={<FolderSync />}>
            {t('ui.2eea8c4c51b2')}
          </Tag>
        ) : (
          <Tag tone="ok" icon={<CircleCheck />}>
            {t('ui.1b835754d85c')}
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
      <h4>{t('ui.feafd2333bdf')}</h4>
      {found.portability_warnings.length === 0 ? (
        <p className="hub-note">{t('ui.addd1c90373f')}</p>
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
      <h4>{t('ui.5368dac78fc2')}</h4>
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
 * There is no default on purpose of type checking: the cases must cover the action type. Under
 * strict checks an action added to that type without a case here fails to compile, because the
 * function could then end without a string.
 */
function actionName(action: Inspection['planned_file_actions'][number]['action']): string {
  switch (action) {
    case 'create':
      return t('ui.11507a0e2f5e');
    case 'update':
      return t('ui.27eb5e51506c');
    case 'merge':
      return t('ui.3f8f09c8e09f');
    case 'preserve':
      return t('ui.79f076abdd19');
    case 'skip':
      return t('ui.d12276c2c1ea');
  }
}
