/*
 * Draws the tours dialog from atoms: the hint of the current place, a checklist of first steps,
 * the list of tours, and tools in the footer. What counts as seen is worked out once at the top
 * and shared by the progress tag and the list, so the two agree. The parts hold no state of their
 * own: a click closes the dialog, starts something or asks the core for a change, and the new atom
 * value then redraws them. Choices that lead to a tour or to the setup close the dialog first.
 */
import { useAtomValue } from 'jotai';
import { ArrowRight, Circle, CircleCheck, RotateCcw, Settings } from 'lucide-react';
import { t } from '../../../shared/language';
import { ALL_GUIDED_TOUR_IDS, type GuidedTourId } from '../../../shared/settings/onboarding';
import { Button, Card, CardPart, Count, classNames, Dialog, Tag, TickBox } from '../../../ui';
import type { HubLink } from '../../hub/hubLink';
import { PelmIcon, type PelmIconName } from '../../identity';
import { PelmMascotAnimated } from '../../identity/mascot/PelmMascotAnimated';
import { onboardingStateAtom, openSetup } from '../../onboarding/startup';
import type { WindowContext } from '../../state/context';
import { openGuide, startMicroTour } from '../layers';
import { handleResetSeen, handleToggleContextualHints } from '../progress';
import { CurrentPanelCard } from './CurrentPanelCard';
import { getGuidedTourDefinition, tourPersistenceKey } from './definitions';
import './GuidedToursDialog.css';
import {
  CHECKLIST_ROWS,
  type ChecklistRow,
  checklistAtom,
  closeToursDialog,
  followChecklistRow,
} from './toursDialog';

/** The guide's home: where the user is, the first steps, and the seven tours. */
export function GuidedToursDialog({ window, hub }: { window: WindowContext; hub: HubLink }) {
  // The `window` prop hides the browser's global of that name throughout this component.
  const { seenTours } = useAtomValue(onboardingStateAtom);
  // Starts from the known tours rather than from the stored keys, so a stored key that belongs to
  // no tour for this persona is not counted, and the number seen cannot exceed the total. Only the
  // presence of a key matters, not its value.
  const seen = ALL_GUIDED_TOUR_IDS.filter((id) => tourPersistenceKey(id, window.persona) in seenTours);
  return (
    <Dialog
      id="guidedToursDialog"
      testId="guided-tours-dialog"
      className="tours-dialog"
      width={620}
      icon={<PelmMascotAnimated state="idle" size={28} interactive secretChance={0.1} />}
      title={t('guides.dialog.title')}
      subtitle={t('guides.dialog.subtitle')}
      tools={
        <Tag data-testid="guides-progress-pill">
          {t('guides.progress', { seen: seen.length, total: ALL_GUIDED_TOUR_IDS.length })}
        </Tag>
      }
      closeLabel={t('guides.actions.done')}
      closeTestId="guides-dialog-close"
      onClose={() => closeToursDialog(window)}
      footerStart={<FooterTools window={window} />}
      footer={
        <Button
          look="primary"
          data-autofocus
          data-testid="guides-dialog-done-btn"
          onClick={() => closeToursDialog(window)}
        >
          {t('guides.actions.done')}
        </Button>
      }
    >
      <CurrentPanelCard window={window} />
      <Checklist onChoose={(row) => followChecklistRow(window, hub, row)} />
      <TourList window={window} seen={seen} />
    </Dialog>
  );
}

/**
 * Functions rather than finished texts, so `t` runs at each render and not once when the module
 * loads. The `Record` type makes a row without a label a type error.
 */
const CHECKLIST_LABELS: Record<ChecklistRow, () => string> = {
  model: () => t('guides.checklist.stepModel'),
  agent: () => t('guides.checklist.stepAgent'),
  project: () => t('guides.checklist.stepProject'),
  terminal: () => t('guides.checklist.stepTerminal'),
};

function Checklist({ onChoose }: { onChoose: (row: ChecklistRow) => void }) {
  const isDone = useAtomValue(checklistAtom);
  // Counts over the same rows that are drawn below: with two of four rows done the heading gets
  // `done` 2 and `total` 4. A finished row loses its arrow but can still be clicked.
  const done = CHECKLIST_ROWS.filter((row) => isDone[row]).length;
  return (
    <Card data-testid="guides-first-success-checklist">
      <CardPart className="tours-checklist">
        <header className="tours-heading">
          <h3>{t('guides.checklist.title')}</h3>
          <small>{t('guides.checklist.progress', { done, total: CHECKLIST_ROWS.length })}</small>
        </header>
        {CHECKLIST_ROWS.map((row) => (
          <button
            key={row}
            type="button"
            className={classNames('tours-row', isDone[row] && 'done')}
            data-testid={`guides-checklist-${row}`}
            onClick={() => onChoose(row)}
          >
            {isDone[row] ? <CircleCheck /> : <Circle />}
            <span>{CHECKLIST_LABELS[row]()}</span>
            {!isDone[row] && <ArrowRight />}
          </button>
        ))}
      </CardPart>
    </Card>
  );
}

function TourList({ window, seen }: { window: WindowContext; seen: GuidedTourId[] }) {
  const isDesktop = window.persona === 'kest-desktop';
  // Serves twice: as the tag in the heading and as the value filled into each tour's subtitle.
  const persona = t(isDesktop ? 'guides.persona.desktop' : 'guides.persona.arm');
  // The glyph of `first-project` depends on the persona, so it is added here, at render time; the
  // fixed table leaves it out by type. `as const` keeps the names narrow enough for `PelmIcon`.
  const glyphs = { ...TOUR_GLYPHS, 'first-project': isDesktop ? 'pelm-desktop' : 'pelm-arm' } as const;
  // Passes no start step, unlike the card of the current panel, which names one.
  const start = (id: GuidedTourId) => {
    closeToursDialog(window);
    startMicroTour(window.store, id);
  };
  return (
    <section>
      <header className="tours-heading">
        <h3>{t('guides.section.microTours')}</h3>
        <Tag tone="outline" data-testid="guides-active-persona">
          {persona}
        </Tag>
      </header>
      <Card className="tours-list">
        {ALL_GUIDED_TOUR_IDS.map((id) => {
          // Looked up per persona, so the texts and the step count shown belong to the tour as
          // this user would get it.
          const { titleKey, subtitleKey, steps } = getGuidedTourDefinition(id, window.persona);
          const isSeen = seen.includes(id);
          return (
            <button
              key={id}
              type="button"
              className="tours-row"
              data-testid={`guide-nav-${id}`}
              onClick={() => start(id)}
            >
              <PelmIcon name={glyphs[id]} size={15} />
              <span>{t(titleKey)}</span>
              <small>{t(subtitleKey, { persona })}</small>
              <Count>{steps.length}</Count>
              <Tag tone={isSeen ? 'idle' : 'accent'} data-testid={`guide-status-${id}`}>
                {t(isSeen ? 'guides.badge.seen' : 'guides.badge.new')}
              </Tag>
            </button>
          );
        })}
      </Card>
    </section>
  );
}

/**
 * A new tour id without a glyph fails the type check here. The table may stand below `TourList`
 * because it is read only when that renders, after the module has been evaluated.
 */
const TOUR_GLYPHS: Record<Exclude<GuidedTourId, 'first-project'>, PelmIconName> = {
  'import-project': 'worktree-branch',
  'quick-start': 'pelm-wave',
  'autopilot-guide': 'autopilot-helm',
  'manage-agents': 'agent-swarm',
  'quick-actions': 'cross-compile',
  'product-layout': 'doc-library',
};

function FooterTools({ window }: { window: WindowContext }) {
  // The tick box is controlled by this atom: a click sends the wish to the core, and the tick
  // moves when the answer arrives. If the core refuses, it stays as it was. Resetting the seen
  // tours works the same way, so the tags in the list change only after the answer.
  const { contextualHintsEnabled } = useAtomValue(onboardingStateAtom);
  // Closes the dialog before the setup opens. The ask button beside it calls `openGuide` without
  // closing anything here.
  const runSetup = () => {
    closeToursDialog(window);
    openSetup(window);
  };
  return (
    <>
      <div className="tours-hints-switch">
        <TickBox
          checked={contextualHintsEnabled}
          onChange={(isOn) => handleToggleContextualHints(window, isOn)}
        >
          {t('guides.actions.dontShowAgain')}
        </TickBox>
      </div>
      <Button
        look="plain"
        icon={<PelmIcon name="pelm-mascot" />}
        data-testid="guides-dialog-ask-btn"
        onClick={() => openGuide(window.store)}
      >
        {t('guides.chat.askBtn')}
      </Button>
      <Button look="plain" icon={<Settings />} data-testid="guides-open-setup-btn" onClick={runSetup}>
        {t('guides.actions.runSetup')}
      </Button>
      <Button
        look="plain"
        icon={<RotateCcw />}
        data-testid="guides-reset-seen-btn"
        onClick={() => void handleResetSeen(window)}
      >
        {t('guides.actions.resetSeen')}
      </Button>
    </>
  );
}
