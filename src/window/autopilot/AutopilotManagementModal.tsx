/*
 * Lays out the Autopilot dialog: counts and tabs at the top, a panel with either the goals or the
 * reports, and a footer. The parts read their data from atoms instead of having it passed down, so
 * a tab chosen in TabList reaches the panel through activeTabAtom, and closing means setting
 * isAutopilotOpenAtom to false. Links to the settings use the frame's actions, so the dialog has
 * to be rendered below their provider.
 */
import { useAtom, useAtomValue, useSetAtom } from 'jotai';
import { Bot, Settings, Shield } from 'lucide-react';
import { say, t } from '../../shared/language';
import { Button, Count, classNames, Dialog, Message, Tabs, Tag } from '../../ui';
import { useFrameActions } from '../frame/actions';
import { activeAutopilotGoalRunsAtom, totalPendingAutopilotDecisionsAtom } from '../frame/cells';
import './AutopilotManagementModal.css';
import { Composer } from './composer/Composer';
import { LostAnswer } from './decisions/Decisions';
import { ActiveRuns } from './runs/ActiveRuns';
import { EndedRuns } from './runs/EndedRuns';
import { Reports } from './runs/Reports';
import { DEFAULT_SIZE, dialogSizeAtom } from './size/dialogSize';
import { ResizeHandles, ResizeMenu } from './size/Resizing';
import { activeTabAtom, isAutopilotOpenAtom, localErrorAtom, reviewerAtom } from './state/dialog';
import { goalRunsAtom, hasFinishedRunsAtom } from './state/lists';

/** Where goals are started and followed, and their reports are read. */
export function AutopilotManagementModal() {
  const setOpen = useSetAtom(isAutopilotOpenAtom);
  const tab = useAtomValue(activeTabAtom);
  // May be empty, in which case DEFAULT_SIZE applies. The "autopilot--sized" class is added only
  // for a size found here, so the styles can tell it from the default.
  const size = useAtomValue(dialogSizeAtom);
  const hasFinishedRuns = useAtomValue(hasFinishedRunsAtom);
  const close = () => setOpen(false);
  // The panel is keyed by tab, so a switch builds it anew and no component state passes from one
  // tab to the other. Its id and aria-labelledby must match panelId and elementId in TabList: the
  // tab "report" is labelled by "autopilot-tab-report". With the reports open and no finished run,
  // the panel itself becomes a stop for the Tab key.
  return (
    <Dialog
      {...(size ?? DEFAULT_SIZE)}
      title={t('autopilot.panel.title')}
      icon={<Bot />}
      className={classNames('autopilot', size && 'autopilot--sized')}
      testId="autopilot-dialog"
      onClose={close}
      tools={<HeaderTools />}
      head={
        <>
          <TabList />
          <ErrorBanner />
          <LostAnswer place="dialog" className="autopilot-banner" />
        </>
      }
      footerStart={<SettingsLink category="experimental" label={say('Open Settings')} />}
      footer={<Button onClick={close}>{say('Close')}</Button>}
    >
      <div
        key={tab}
        role="tabpanel"
        id="autopilot-panel"
        aria-labelledby={`autopilot-tab-${tab}`}
        className={`autopilot-${tab}-panel`}
        tabIndex={tab === 'report' && !hasFinishedRuns ? 0 : undefined}
      >
        {tab === 'goals' ? (
          <>
            <Reviewer />
            <EndedRuns />
            <ActiveRuns />
            <Composer />
          </>
        ) : (
          <Reports />
        )}
      </div>
      <ResizeHandles />
    </Dialog>
  );
}

/**
 * The two counts are independent: with 0 active runs and 2 pending decisions, the idle tag stands
 * beside the tag for 2.
 */
function HeaderTools() {
  const active = useAtomValue(activeAutopilotGoalRunsAtom).length;
  const pending = useAtomValue(totalPendingAutopilotDecisionsAtom);
  return (
    <>
      {active > 0 ? (
        <Tag tone="run">{t('autopilot.activeGoalsCount', { count: active })}</Tag>
      ) : (
        <Tag>{t('autopilot.idleBadge')}</Tag>
      )}
      {pending > 0 && (
        <Tag tone="ask" icon={<Shield />}>
          {t('autopilot.decision.pendingCount', { count: pending })}
        </Tag>
      )}
      <span className="autopilot-grow" />
      <ResizeMenu />
    </>
  );
}

function TabList() {
  const [tab, setTab] = useAtom(activeTabAtom);
  const active = useAtomValue(activeAutopilotGoalRunsAtom).length;
  // Takes in the whole list of runs, not just the active ones: 5 runs with 2 of them active show 2
  // on the goals tab and 5 on the reports tab. A zero is left out on the goals tab but shown on
  // the reports tab.
  const all = useAtomValue(goalRunsAtom).length;
  return (
    <Tabs
      inDialog
      label={t('autopilot.panel.title')}
      panelId="autopilot-panel"
      active={tab}
      onSelect={setTab}
      tabs={[
        {
          id: 'goals',
          elementId: 'autopilot-tab-goals',
          label: t('autopilot.tab.projectGoals'),
          tag: active > 0 && <Count>{active}</Count>,
        },
        {
          id: 'report',
          elementId: 'autopilot-tab-report',
          label: t('autopilot.tab.goalReports'),
          tag: <Count>{all}</Count>,
        },
      ]}
    />
  );
}

function ErrorBanner() {
  const error = useAtomValue(localErrorAtom);
  const { isReady } = useAtomValue(reviewerAtom);
  // Must stay below both atom reads, because React needs the same hooks in the same order on every
  // render. The link to the model settings below depends on the reviewer alone, whatever the error
  // says.
  if (!error) return null;
  const help = !isReady && <SettingsLink category="models" label={t('autopilot.reviewer.configure')} />;
  return (
    <Message tone="err" className="autopilot-banner" actions={help}>
      {error}
    </Message>
  );
}

function Reviewer() {
  // An empty provider or model shows as a dash, as || also catches the empty string; with neither
  // set the line begins "— / —".
  const { provider, model, tier, isReady } = useAtomValue(reviewerAtom);
  return (
    <div className="autopilot-line autopilot-reviewer">
      <span className="autopilot-note">{t('autopilot.reviewer.label')}</span>
      <code>{`${provider || '—'} / ${model || '—'} (${tier})`}</code>
      <Tag tone={isReady ? 'ok' : 'ask'}>
        {t(isReady ? 'autopilot.reviewer.ready' : 'autopilot.reviewer.unconfigured')}
      </Tag>
      <SettingsLink category="models" label={t('autopilot.reviewer.configure')} />
    </div>
  );
}

function SettingsLink({ category, label }: { category: string; label: string }) {
  const { onOpenSettings } = useFrameActions();
  const setOpen = useSetAtom(isAutopilotOpenAtom);
  // Closes the dialog before the settings open, so that they do not come up beneath it. Closing
  // may unmount this link, but onOpenSettings was already taken during render and can still be
  // called.
  const open = () => {
    setOpen(false);
    onOpenSettings(category);
  };
  return (
    <Button look="plain" size="small" icon={<Settings />} onClick={open}>
      {label}
    </Button>
  );
}
