import { useAtomValue } from 'jotai';
import { Download, RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { t } from '../../../shared/language';
import { Button, Message, Tag } from '../../../ui';
import { RichText } from '../frame/RichText';
import type { CatalogRow } from '../page/answers';
import { useHub } from '../page/HubPage';
import { payloadAtom } from '../page/state';
import { offeredItems } from './offeredItems';
import type { CatalogSync } from './useCatalogSync';

/** Profiles, documents, skills and tools: what is installed, and what can be had. */
export function ServerCatalog({ sync }: { sync: CatalogSync }) {
  const { parameters } = useHub();
  const catalog = useAtomValue(payloadAtom)?.catalog;
  const offered = catalog && offeredItems(catalog, parameters.persona);
  const isDesktop = parameters.persona === 'kest-desktop';
  return (
    <section id="docPanelServer" className="server-catalog" aria-label={t('ui.doclib.tab.server')}>
      <header>
        <h3>{t('ui.700f5ccaf543')}</h3>
        <p className="hub-note">
          <RichText
            text={t('ui.f9f6ac3412db')}
            parts={{
              server: <code id="dlServerUrlText">{catalog?.server_url}</code>,
              time: <span id="dlLastCheckedText">{sync.syncedAt ?? t('ui.881d23f6ba57')}</span>,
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
            {t('ui.a4738b604a20')}
          </Button>
          <Button
            id="btnUpdateAllSkills"
            size="small"
            disabled={sync.isBusy}
            onClick={() => void sync.download('skills_and_tools')}
          >
            {t('ui.7f73ae83a645')}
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
        <h4>{t('ui.d1413500df9f')}</h4>
        <ul id="dlProfilesBox">
          {offered?.hardware_profiles.map((row) => (
            <ItemRow key={row.id} row={row} state={<InstalledTag row={row} />}>
              <DownloadButton type="hardware_profiles" row={row} sync={sync} />
            </ItemRow>
          ))}
        </ul>
      </section>
      <section>
        <h4>{t('ui.5c5b5d005180')}</h4>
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
        <h4>{t('ui.47fa1ac7c9c1')}</h4>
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
  state: ReactNode;
  children: ReactNode;
}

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

const idOf = (row: CatalogRow) => row.id ?? row.doc_id ?? '';
const versionOf = (row: CatalogRow) => row.latest_version ?? row.version ?? '1.0.0';

function InstalledTag({ row }: { row: CatalogRow }) {
  return row.installed ? <Tag tone="ok">{t('ui.f8b32f4e92bd')}</Tag> : <Tag>{t('ui.5569a4e0a4ce')}</Tag>;
}

function SkillState({ row }: { row: CatalogRow }) {
  const { installed, installed_version: local = '' } = row;
  const latest = versionOf(row);
  if (!installed) return <InstalledTag row={row} />;
  if (local === latest) return <Tag tone="ok">{t('ui.71de989dd897', { p0: latest })}</Tag>;
  return (
    <>
      <Tag tone="ask">{t('ui.c286cb1ebeaf', { p0: latest })}</Tag>{' '}
      <span className="hub-note">{t('ui.6f6486cdc7f5', { local, latest })}</span>
    </>
  );
}

function DownloadButton({ type, row, sync }: { type: string; row: CatalogRow; sync: CatalogSync }) {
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

function downloadLabel(type: string, row: CatalogRow): string {
  const version = versionOf(row);
  if (type === 'skills_and_tools') return t('ui.a99e28d9c0ad', { version });
  return row.installed ? t('ui.fb3d1690f323', { p1: version }) : t('ui.66df2419ba10', { p1: version });
}
