/*
 * Renders the inspect tab of a desktop project: a tool row, and below it the stage beside the
 * hand-off sheet. The project and the kind of inspection come from the store, and the kind decides
 * which pair of tools and stage is drawn. `Inspect` has one `DesktopInspect` made through `useTab`
 * and gives it to all three parts, which read its atoms and call its methods and so stay in step.
 */
import { useAtomValue } from 'jotai';
import { say, t } from '../../../../shared/language';
import { Tag } from '../../../../ui';
import type { DesktopInspectKind } from '../../../frame/docks/dockTabs';
import { type DockProject, dockProjectAtom, inspectKindAtom } from '../../cells';
import { Columns, Sheet } from '../../frame/blocks';
import { desktopInspectSlot } from '../../handoff/captureSlots';
import { recipientTitleAtom } from '../../handoff/handOff';
import { sourcePlace } from '../../handoff/promptText';
import type { InspectPanelProps } from '../inspectTab';
import { NoteForm } from '../parts/NoteForm';
import { SavedScreenshot } from '../parts/SavedScreenshot';
import { SelectionCard } from '../parts/SelectionCard';
import { useTab } from '../parts/useTab';
import { DesktopInspect } from './desktopInspect';
import { LiveStage, LiveTools } from './LiveWindowView';
import { NativeStage, NativeTools } from './NativeWindowView';
import { WebStage, WebTools } from './WebPreviewView';

/**
 * Tools and stage of a kind belong together: the stage keeps up the polling whose results the
 * tools show as well. A new kind needs an entry here, or the lookup in `Inspect` no longer
 * type-checks.
 */
const VIEWS = {
  'electron-cdp': { Tools: LiveTools, Stage: LiveStage },
  'web-preview': { Tools: WebTools, Stage: WebStage },
  'native-window': { Tools: NativeTools, Stage: NativeStage },
};

/** The interface of the active desktop project, in which the user shows the agent what to change. */
export function DesktopInspectPanel(props: InspectPanelProps) {
  const project = useAtomValue(dockProjectAtom);
  const kind = useAtomValue(inspectKindAtom);
  // Also narrows the type, as `Inspect` and `VIEWS` know no `none`.
  if (kind === 'none') return null;
  // A `DesktopInspect` takes project and kind once, in its constructor, so a change of either has
  // to mount a new `Inspect`. The key compares contents: an equal project in a new object keeps
  // the tab that is there.
  return <Inspect key={JSON.stringify([project, kind])} project={project} kind={kind} {...props} />;
}

interface InspectProps extends InspectPanelProps {
  project: DockProject;
  kind: Exclude<DesktopInspectKind, 'none'>;
}

function Inspect({ window, project, announce, kind }: InspectProps) {
  const tab = useTab(() => new DesktopInspect(window, project, announce, kind), desktopInspectSlot);
  const { Tools, Stage } = VIEWS[kind];
  return (
    <>
      <Tools tab={tab} />
      <Columns share="narrow-second" className="inspect-columns">
        <Stage tab={tab} />
        <Handoff tab={tab} />
      </Columns>
    </>
  );
}

/**
 * The form stands outside the condition on `selection`, since a native capture can be sent without
 * a picked element. The source fact reads `src/a.ts:12` where the line is known and `src/a.ts`
 * where it is not.
 */
function Handoff({ tab }: { tab: DesktopInspect }) {
  const { selection } = useAtomValue(tab.draftAtom);
  const { lastSavedScreenshot } = useAtomValue(tab.viewAtom);
  // Without a terminal the button falls back to a general word. It is not disabled for that, as
  // `canSend` looks at the content alone.
  const agent = useAtomValue(recipientTitleAtom) ?? say('Agent');
  return (
    <Sheet title={t('desktop.inspect.handoffTitle')} note={<SavedScreenshot path={lastSavedScreenshot} />}>
      {selection && (
        <SelectionCard
          name={selection.component_id}
          beside={<Tag>{selection.tag_name}</Tag>}
          facts={[
            ['selector', selection.selector],
            ['component', selection.framework_component && `<${selection.framework_component}>`],
            ['source', sourcePlace(selection)],
          ]}
        />
      )}
      <NoteForm
        tab={tab}
        rows={4}
        label={t('desktop.inspect.noteLabel')}
        placeholder={t('desktop.inspect.notePlaceholder')}
        canSend={useAtomValue(tab.hasContentAtom)}
        sendLabel={t('desktop.inspect.sendToAgent', { agent })}
        sendingLabel={t('desktop.inspect.sending')}
      />
    </Sheet>
  );
}
