/*
 * Draws the hub's projects page: a heading with buttons that open dialogs, a row of language pills
 * beside a search field, and the grid of project cards. The chosen language and the search text
 * are state of the outer view and go down to the grid as props; the grid alone works out which
 * projects match them. The projects come from the shared payload atom, and the load error atom
 * tells the grid when to stop waiting. Nothing here creates or imports a project: the buttons only
 * ask the hub to open the right dialog.
 */
import { useAtomValue } from 'jotai';
import { Download, Folder, Plus, Settings } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import { Button, Card, classNames, EmptyStage, SearchField, Working } from '../../../ui';
import { PanelGuideButton } from '../frame/PanelGuideButton';
import { RichText } from '../frame/RichText';
import { useHub } from '../page/HubPage';
import { loadErrorAtom, payloadAtom, viewAtom } from '../page/state';
import { ProjectCard } from './ProjectCard';
import './ProjectsView.css';
import { filterProjects, LANGUAGE_FILTERS, type LanguageFilter, projectsOf } from './projectFacts';

/** Introduces the hub, lists the projects and lets people find one. */
export function ProjectsView() {
  // Another view being active only sets the hidden attribute on the section below, which by itself
  // leaves the language and the search text as they were.
  const [language, setLanguage] = useState<LanguageFilter>('all');
  const [search, setSearch] = useState('');
  return (
    <section id="viewProjects" className="hub-view" hidden={useAtomValue(viewAtom) !== 'projects'}>
      <Hero />
      <div className="project-filters">
        <div id="langFilterGroup" className="language-pills">
          {LANGUAGE_FILTERS.map((id) => (
            <button
              key={id}
              type="button"
              data-lang={id}
              aria-pressed={id === language}
              className={classNames('language-pill', id === language && 'active')}
              onClick={() => setLanguage(id)}
            >
              {languageName(id)}
            </button>
          ))}
        </div>
        <SearchField
          id="inpSearchProjects"
          aria-label={t('ui.f3f3c0547e85')}
          placeholder={t('ui.f3f3c0547e85')}
          value={search}
          onChange={setSearch}
        />
      </div>
      <ProjectsGrid language={language} search={search} />
    </section>
  );
}

/**
 * Building the record inside the function makes t run at render time, not once when the module
 * loads. Under strict type checks the lookup also fails to compile if a LanguageFilter has no
 * entry here.
 */
const languageName = (id: LanguageFilter) =>
  ({ all: t('ui.a52ace420f21'), rust: 'Rust', go: 'Go', c: 'C', cpp: 'C++' })[id];

/**
 * The two project buttons open the same kind of dialog and differ only in its mode, 'import' or
 * 'new'. The button in NoProjects opens the 'new' one as well.
 */
function Hero() {
  const hub = useHub();
  return (
    <header className="hero">
      <div className="hero-line">
        <h1>{t('ui.eaa073a9f0f5')}</h1>
        <PanelGuideButton id="btnHubPanelGuide" panel="projects-hub" testId="panel-guide-hub" />
        <div className="hero-actions">
          <Button
            look="plain"
            className="elsewhere"
            icon={<Download />}
            tooltip={t('ui.0f02752e0318')}
            onClick={() => hub.openDialog({ kind: 'catalog' })}
          >
            {t('ui.ff5d3b89007e')}
          </Button>
          <Button
            look="plain"
            className="elsewhere"
            icon={<Settings />}
            onClick={() => hub.openDialog({ kind: 'settings' })}
          >
            {t('ui.74a883a037bc')}
          </Button>
          <Button
            icon={<Folder />}
            data-tour-target="hub-import-project-btn"
            tooltip={t('ui.a7bf14811709')}
            onClick={() => hub.openDialog({ kind: 'project', mode: 'import' })}
          >
            {t('ui.22da3eddb55b')}
          </Button>
          <Button
            look="primary"
            icon={<Plus />}
            data-tour-target="hub-new-project-btn"
            onClick={() => hub.openDialog({ kind: 'project', mode: 'new' })}
          >
            {t('ui.4147b6cb10e4')}
          </Button>
        </div>
      </div>
      <p className="hero-text">
        <RichText
          text={t('ui.7b2728812aad')}
          parts={{ profile: <code>/etc/ipc-profile.json</code>, manifest: <code>ipc-deploy.json</code> }}
        />
      </p>
    </header>
  );
}

function ProjectsGrid({ language, search }: { language: LanguageFilter; search: string }) {
  const { parameters } = useHub();
  const payload = useAtomValue(payloadAtom);
  // Only null means that no error occurred; any other value takes the waiting sign away.
  const hasFailed = useAtomValue(loadErrorAtom) !== null;
  // The list before filtering is kept apart from the filtered one so that the grid can tell "no
  // projects" from "no match". With three projects and a search that fits none, own has 3 entries
  // and shown has 0, so the no-match card appears and not NoProjects. A missing payload counts as
  // an empty list here.
  const own = projectsOf(payload?.projects ?? [], parameters.persona);
  const shown = filterProjects(own, language, search);
  // Without a payload there is either the waiting sign or, after a failed load, an empty grid. An
  // unreadable store keeps NoProjects away, since its empty list does not prove that there are no
  // projects. The polite live region lets screen readers announce these changes without
  // interrupting.
  return (
    <section id="projectsGrid" className="projects-grid" aria-label={t('ui.4a8ad19a76fe')} aria-live="polite">
      {!payload && !hasFailed && <Working>{t('ui.9920b6a87b66')}</Working>}
      {payload && !payload.store_unreadable && own.length === 0 && <NoProjects />}
      {own.length > 0 && shown.length === 0 && <Card className="no-match">{t('ui.76125d30fd2e')}</Card>}
      {shown.map((project) => (
        <ProjectCard key={project.id} project={project} />
      ))}
    </section>
  );
}

function NoProjects() {
  const hub = useHub();
  // Only 'kest-desktop' has a text of its own; any other persona gets the second one.
  const emptyText =
    hub.parameters.persona === 'kest-desktop' ? t('persona.hub.emptyDesktop') : t('persona.hub.emptyArm');
  return (
    <EmptyStage
      heading={emptyText}
      action={
        <Button icon={<Plus />} onClick={() => hub.openDialog({ kind: 'project', mode: 'new' })}>
          {t('ui.6f8d17646237')}
        </Button>
      }
    >
      {t('ui.21a2633c82ab')}
    </EmptyStage>
  );
}
