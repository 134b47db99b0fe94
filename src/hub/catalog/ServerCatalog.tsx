/*
 * Lists what the resource server offers in three sections: hardware profiles, documentation, and
 * skills with tools. The rows come from the catalogue in the hub's payload, narrowed by
 * offeredItems for the persona. Every action runs through the sync object received from the
 * dialog, whose busy state disables the downloads and whose last result is shown below the header.
 * The small helpers at the end give rows of different shapes one id, one version and one label.
 */
import { useAtomValue } from 'jotai';
import { Download, RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import type { CatalogRow } from '../../shared/answers/projects';
import { say, t } from '../../shared/language';
import { Button, Message, Tag } from '../../ui';
import { RichText } from '../frame/RichText';
import { useHub } from '../page/hubPage';
import { payloadAtom } from '../page/state';
import { offeredItems } from './offeredItems';
import type { CatalogSync } from './useCatalogSync';

/** Profiles, documents, skills and tools: what is installed, and what can be had. */
export function ServerCatalog({ sync }: { sync: CatalogSync }) {
  const { parameters } = useHub();
  const catalog = useAtomValue(payloadAtom)?.catalog;
  // Undefined until the payload has a catalogue. The optional chains then leave the lists empty,
  // and the note about missing documents stays away too, because undefined is not equal to 0.
  const offered = catalog && offeredItems(catalog, parameters.persona);
  // Hides the section of hardware profiles but leaves it in the page, so its elements can still be
  // found by id. The hint for the desktop appears instead.
  const isDesktop = parameters.persona === 'kest-desktop';
  return (
    <section id="docPanelServer" className="server-catalog" aria-label={t('ui.doclib.tab.server')}>
      <header>
        <h3>{say('Official Resources and Update Server (Catalog & Update Server)')}</h3>
        <p className="hub-note">
          <RichText
            text={say('Endpoint: {server} · Last synced: {time}')}
            parts={{
              server: <code id="dlServerUrlText">{catalog?.server_url}</code>,
              time: <span id="dlLastCheckedText">{sync.syncedAt ?? say('Not checked yet')}</span>,
            }}
          />
        </p>
        <div className="button-row">
          <Button
            id="btnCheckServerUpdates"
            size="small"
            icon={<RefreshCw />}
            busy={sync.isBusy}
            onClick={() => void sync.run()}
          >
            {say('Check Updates')}
          </Button>
          <Button
            id="btnUpdateAllSkills"
            size="small"
            disabled={sync.isBusy}
            onClick={() => void sync.download('skills_and_tools')}
          >
            {say('Sync All Skills & Tools')}
          </Button>
        </div>
      </header>
      {sync.result && <Message tone={sync.result.ok ? 'ok' : 'err'}>{sync.result.text}</Message>}
      {isDesktop && (
        <p id="dlDesktopScopeHint" className="hub-note">
          {t('ui.doclib.server.desktopHint')}
        </p>
      )}
      <section id="dlProfilesSection" hidden={isDesktop}>
        <h4>{say('1. Hardware Profiles and Board Packages')}</h4>
        <ul id="dlProfilesBox">
          {offered?.hardware_profiles.map((row) => (
            <ItemRow key={row.id} row={row} state={<InstalledTag row={row} />}>
              <DownloadButton type="hardware_profiles" row={row} sync={sync} />
            </ItemRow>
          ))}
        </ul>
      </section>
      <section>
        <h4>{say('2. Project Documentation (Project Type · Tech Stack · Target · Modules)')}</h4>
        {offered?.documentation_library.length === 0 && (
          <p className="hub-note">{t('ui.doclib.server.noDocs')}</p>
        )}
        <ul id="dlDocsBox">
          {offered?.documentation_library.map((row) => (
            <ItemRow key={idOf(row)} row={row} state={<InstalledTag row={row} />}>
              <DownloadButton type="documentation_library" row={row} sync={sync} />
            </ItemRow>
          ))}
        </ul>
      </section>
      <section>
        <h4>
          {say('3. AI Skills and Cross-compilation Toolchain Versions (Skills & Tools Version Manager)')}
        </h4>
        <ul id="dlSkillsToolsBox">
          {offered?.skills_and_tools.map((row) => (
            <ItemRow key={idOf(row)} row={row} state={<SkillState row={row} />}>
              <DownloadButton type="skills_and_tools" row={row} sync={sync} />
            </ItemRow>
          ))}
        </ul>
      </section>
    </section>
  );
}

interface ItemRowProps {
  row: CatalogRow;
  /**
   * The tag beside the name. Profiles and documents only tell whether they are installed, while
   * skills and tools also compare versions.
   */
  state: ReactNode;
  children: ReactNode;
}

/**
 * The name falls back from name to title to id, and the note from description to summary to id.
 * Only null and undefined fall through; an empty string counts as a value and would be shown as
 * such.
 */
function ItemRow({ row, state, children }: ItemRowProps) {
  return (
    <li className="catalog-row">
      <div>
        <strong>{row.name ?? row.title ?? idOf(row)}</strong> {state}
        <p className="hub-note">{row.description ?? row.summary ?? idOf(row)}</p>
      </div>
      {children}
    </li>
  );
}

/**
 * Rows carry either id or doc_id. The result serves as React key, as the id sent for a download
 * and as the last resort for a name, so rows within a list need different ids.
 */
const idOf = (row: CatalogRow) => row.id ?? row.doc_id ?? '';
/**
 * The newest version on offer comes before the plain one. The fixed value at the end keeps the
 * labels and the download request from lacking a version.
 */
const versionOf = (row: CatalogRow) => row.latest_version ?? row.version ?? '1.0.0';

function InstalledTag({ row }: { row: CatalogRow }) {
  return row.installed ? <Tag tone="ok">{say('Installed')}</Tag> : <Tag>{say('Not downloaded')}</Tag>;
}

/**
 * Chooses between three states: not installed, up to date, or an update with both versions beside
 * it. Local '1.2.0' against latest '1.3.0' shows the update, and equal texts show the tag for up
 * to date.
 */
function SkillState({ row }: { row: CatalogRow }) {
  const { installed, installed_version } = row;
  const local = installed_version ?? '';
  const latest = versionOf(row);
  // Has to come before the comparison, since a row that is not installed has no local version
  // worth comparing.
  if (!installed) return <InstalledTag row={row} />;
  // Compares the texts for equality only and does not order versions: '1.3' and '1.3.0' count as
  // different.
  if (local === latest) return <Tag tone="ok">{say('Up to date (v{p0})', { p0: latest })}</Tag>;
  return (
    <>
      <Tag tone="ask">{say('Update Available v{p0}', { p0: latest })}</Tag>{' '}
      <span className="hub-note">
        {say('Local version: {local} · Latest server version: {latest}', { local, latest })}
      </span>
    </>
  );
}

/**
 * The type is the catalogue's name of the section and goes to sync.download together with the
 * item. The button for all skills and tools uses the same method with the type alone.
 */
function DownloadButton({ type, row, sync }: { type: string; row: CatalogRow; sync: CatalogSync }) {
  // Reduces the row to what the download needs. A row with nothing but doc_id 'gpio' gives the id
  // 'gpio', the name 'gpio' and the version '1.0.0'.
  const item = { id: idOf(row), name: row.name ?? row.title ?? idOf(row), version: versionOf(row) };
  return (
    <Button
      size="small"
      icon={<Download />}
      disabled={sync.isBusy}
      onClick={() => void sync.download(type, item)}
    >
      {downloadLabel(type, row)}
    </Button>
  );
}

/**
 * Skills and tools get the same label whether installed or not, because SkillState already tells
 * that beside the name. For the other types the label changes once the row is installed.
 */
function downloadLabel(type: string, row: CatalogRow): string {
  const version = versionOf(row);
  if (type === 'skills_and_tools') return say('Download v{version}', { version });
  return row.installed
    ? say('Re-download / Update Package (v{p1})', { p1: version })
    : say('Download / Update (v{p1})', { p1: version });
}
