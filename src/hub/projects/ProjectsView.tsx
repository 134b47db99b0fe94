/*
 * Draws the project view of the hub: an introduction with buttons that open dialogs, a row of
 * filters and the grid of cards. The view keeps the chosen language and the search text as its own
 * state and hands both down to the grid. The grid reads the loaded payload from shared atoms,
 * narrows it first to the persona of the page and then to the filters, and draws a waiting, empty,
 * no-match or card state from the result. While another view is chosen the section is hidden but
 * stays mounted, so the filters keep their values.
 */
import { useAtomValue } from 'jotai';
import { Download, Folder, Plus, Settings } from 'lucide-react';
import { useState } from 'react';
import { say, t } from '../../shared/language';
import { Button, Card, classNames, EmptyStage, Part, SearchField, Working } from '../../ui';
import { PanelGuideButton } from '../frame/PanelGuideButton';
import { RichText } from '../frame/RichText';
import { useHub } from '../page/hubPage';
import { loadErrorAtom, payloadAtom, viewAtom } from '../page/state';
import { ProjectCard } from './ProjectCard';
import './ProjectsView.css';
import { filterProjects, LANGUAGE_FILTERS, type LanguageFilter, projectsOf } from './projectFacts';

/** Introduces the hub, lists the projects and lets people find one. */
export function ProjectsView() {
  // Both filters live here rather than in the grid, because the pills and the search field change
  // them while the grid uses them. They are plain component state, so they start again at "all"
  // and an empty search when the view is mounted anew.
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
          aria-label={say('Filter projects, peripherals, or paths…')}
          placeholder={say('Filter projects, peripherals, or paths…')}
          value={search}
          onChange={setSearch}
        />
      </div>
      <Part>
        <ProjectsGrid language={language} search={search} />
      </Part>
    </section>
  );
}

/**
 * The table is built on each call, so the text for "all" is looked up while drawing and not once
 * at import. A language added to LANGUAGE_FILTERS needs an entry here as well.
 */
const languageName = (id: LanguageFilter) =>
  ({ all: say('All'), rust: 'Rust', go: 'Go', c: 'C', cpp: 'C++' })[id];

/**
 * The import and new buttons open the same dialog kind and differ only in its mode. In the
 * sentence below them, the names in braces must match the keys of parts, because RichText puts the
 * code elements in their place.
 */
function Hero() {
  const hub = useHub();
  return (
    <header className="hero">
      <div className="hero-line">
        <h1>{say('Pelm Project Hub')}</h1>
        <PanelGuideButton id="btnHubPanelGuide" panel="projects-hub" testId="panel-guide-hub" />
        <div className="hero-actions">
          <Button
            look="plain"
            className="elsewhere"
            icon={<Download />}
            tooltip={say('Download hardware profiles, board specifications, and AI skills updates')}
            onClick={() => hub.openDialog({ kind: 'catalog' })}
          >
            {say('Catalog / Download Profiles')}
          </Button>
          <Button
            look="plain"
            className="elsewhere"
            icon={<Settings />}
            onClick={() => hub.openDialog({ kind: 'settings' })}
          >
            {say('Settings')}
          </Button>
          <Button
            icon={<Folder />}
            data-tour-target="hub-import-project-btn"
            tooltip={say(
              'Scan and import an existing project, preserving its files while adding AGENTS.md, skills, hardware profiles, and ipc-deploy.json',
            )}
            onClick={() => hub.openDialog({ kind: 'project', mode: 'import' })}
          >
            {say('Import Existing Project')}
          </Button>
          <Button
            look="primary"
            icon={<Plus />}
            data-tour-target="hub-new-project-btn"
            onClick={() => hub.openDialog({ kind: 'project', mode: 'new' })}
          >
            {say('New Project from Template')}
          </Button>
        </div>
      </div>
      <p className="hero-text">
        <RichText
          text={say(
            'Automatically check connected board compatibility ({profile}), create projects from peripheral templates, or import existing projects with the Pelm harness, hardware profile, and {manifest}.',
          )}
          parts={{ profile: <code>/etc/ipc-profile.json</code>, manifest: <code>ipc-deploy.json</code> }}
        />
      </p>
    </header>
  );
}

/** About as many as a window shows at once. */
const FIRST_CARDS = 12;

/**
 * Before the first payload, own and shown are both empty, so the conditions below test payload and
 * own.length separately to tell waiting, having no projects and having no match apart. A store
 * that could not be read does not get the empty stage, which would claim that there are no
 * projects. With 14 matches, the cards at index 12 and 13 are marked as later ones; the index
 * counts filtered cards, so a search can change the mark.
 */
function ProjectsGrid({ language, search }: { language: LanguageFilter; search: string }) {
  const { parameters } = useHub();
  const payload = useAtomValue(payloadAtom);
  const hasFailed = useAtomValue(loadErrorAtom) !== null;
  const own = projectsOf(payload?.projects ?? [], parameters.persona);
  const shown = filterProjects(own, language, search);
  return (
    <section id="projectsGrid" className="projects-grid" aria-label={say('Projects List')} aria-live="polite">
      {!payload && !hasFailed && (
        <Working>{say('Loading projects and checking target compatibility…')}</Working>
      )}
      {payload && !payload.store_unreadable && own.length === 0 && <NoProjects />}
      {own.length > 0 && shown.length === 0 && (
        <Card className="no-match">{say('No matching projects')}</Card>
      )}
      {shown.map((project, index) => (
        <ProjectCard key={project.id} project={project} isLater={index >= FIRST_CARDS} />
      ))}
    </section>
  );
}

/**
 * Depends on the list before language and search are applied, so a filter without matches does not
 * lead here. A page without a persona gets the same text as the Arm one.
 */
function NoProjects() {
  const hub = useHub();
  const emptyText =
    hub.parameters.persona === 'kest-desktop' ? t('persona.hub.emptyDesktop') : t('persona.hub.emptyArm');
  return (
    <EmptyStage
      heading={emptyText}
      action={
        <Button icon={<Plus />} onClick={() => hub.openDialog({ kind: 'project', mode: 'new' })}>
          {say('New Project')}
        </Button>
      }
    >
      {say('Click + New Project to select a peripheral template and create a project.')}
    </EmptyStage>
  );
}
