/*
 * Shows the dialog with the application's name, icon, version and runtime facts, and offers the
 * same data as text to copy. The facts come from one shared cell and the persona from another; the
 * persona picks the brand texts and the icon. The rows are built by a helper from the same info
 * object that the copy button turns into an English summary, so the dialog and the copied text
 * describe one state.
 */
import { useAtomValue } from 'jotai';
import { Info } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import { type AppAboutInfo, DEFAULT_APP_ABOUT_INFO } from '../../shared/appInfo';
import { say, t } from '../../shared/language';
import { Button, CopyButton, Dialog, Tag, tooltip } from '../../ui';
import { aboutInfoAtom, personaAtom } from '../frame/cells';
import './AboutModal.css';
import { buildDiagnosticSummary, describeRuntime } from './aboutTexts';
import { PersonaAppIcon } from './appIcon/PelmAppIcon';

/**
 * The footer's Close is a submit button, so onClose is handed over as the submit handler as well
 * as the close handler.
 */
export function AboutModal({ onClose }: { onClose: () => void }) {
  // While the cell holds null or undefined, the defaults stand in, so the code below can read its
  // fields without checks.
  const info = useAtomValue(aboutInfoAtom) ?? DEFAULT_APP_ABOUT_INFO;
  const persona = useAtomValue(personaAtom);
  // Builds the translation keys: 'kest-desktop' reads persona.desktop.brand, and any other persona
  // reads the arm texts. The icon gets the persona itself, not this kind.
  const kind = persona === 'kest-desktop' ? 'desktop' : 'arm';
  return (
    <Dialog
      title={say('About Me')}
      icon={<Info />}
      width={600}
      closeLabel={say('Close About Me')}
      onClose={onClose}
      onSubmit={onClose}
      footer={
        <>
          <CopyButton text={buildDiagnosticSummary(info)} copiedLabel={say('Copied Info')} copiedMs={2000}>
            {say('Copy Application Info')}
          </CopyButton>
          <Button type="submit" look="primary" data-autofocus>
            {say('Close')}
          </Button>
        </>
      }
    >
      <div className="about-hero">
        <PersonaAppIcon persona={persona} size={42} />
        <div>
          <div className="about-name">
            <h3>{t(`persona.${kind}.brand`)}</h3>
            <Tag tone="accent" data-testid="about-version">
              {info.displayVersion}
            </Tag>
            <Tag>{t('about.build', { build: info.buildCode })}</Tag>
          </div>
          <p>{t(`persona.${kind}.windowTitle`)}</p>
        </div>
      </div>
      <dl className="about-facts">
        {factsOf(info).map(([label, value]) => (
          <Fragment key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </Fragment>
        ))}
        {info.workspacePath && (
          <>
            <dt>{say('Workspace')}</dt>
            <dd {...tooltip(info.workspacePath)}>{info.workspacePath}</dd>
          </>
        )}
      </dl>
    </Dialog>
  );
}

/**
 * The rows in the order shown. The caller uses the label as the React key, so no two rows may
 * share one. The workspace row stays out of here because it needs a tooltip and is dropped when
 * the path is empty.
 */
function factsOf(info: AppAboutInfo): [label: string, value: ReactNode][] {
  const build = info.buildCode;
  const version = {
    version: info.displayVersion,
    base: info.baseVersion,
    build,
    number: info.buildNumber,
    date: info.updatedAt,
  };
  // Looked up inside the function, so the labels are fetched again at each render and not fixed
  // when the module loads.
  const projectTypes = [
    say('Desktop App'),
    say('Backend Service'),
    say('ARM Embedded App'),
    say('BSP / Kernel & DTS'),
  ];
  return [
    [say('Version'), t('about.versionDetails', version)],
    [
      say('Release Build'),
      <>
        <code>make release</code> {t('about.releaseCounter', { build })}
      </>,
    ],
    [say('Runtime'), describeRuntime(info, ' ')],
    [say('Host System'), `${info.osLabel} (${info.platformArch})`],
    [say('Coding Agents'), `${info.agentRuntimePackage} · ${info.supportedAgents.join(', ')}`],
    [say('Project Types'), projectTypes.join(' · ')],
    [say('Verified Target'), info.primaryTarget],
    [say('Workbench UI'), info.uiTheme],
  ];
}
