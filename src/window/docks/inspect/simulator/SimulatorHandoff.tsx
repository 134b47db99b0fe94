/*
 * Shows what will be sent to the agent and the form for the note that goes with it. A picked
 * element in the draft gets a card with its facts; without one, `guidance` turns the view's state
 * into a hint and may offer to switch picking on. The draft supplies the selection and decides
 * whether sending is possible, while the view supplies the live state and the last saved
 * screenshot.
 */
import { useAtomValue } from 'jotai';
import { formatKeybinding, withShortcut } from '../../../../shared/keymap/display';
import { say } from '../../../../shared/language';
import { Button, Tag } from '../../../../ui';
import { Sheet } from '../../frame/blocks';
import { hasSomethingToSend, type PickedElement } from '../../handoff/drafts';
import { recipientTitleAtom } from '../../handoff/handOff';
import { inRuntimeFolder, sourcePlace } from '../../handoff/promptText';
import type { InspectView } from '../inspectTab';
import { NoteForm } from '../parts/NoteForm';
import { SavedScreenshot } from '../parts/SavedScreenshot';
import { SelectionCard } from '../parts/SelectionCard';
import { type GuiSimulator, presentationOf } from './guiSimulator';

export function SimulatorHandoff({ tab }: { tab: GuiSimulator }) {
  const view = useAtomValue(tab.viewAtom);
  const draft = useAtomValue(tab.draftAtom);
  // The fallback name stands in the label, the send button and its texts while there is no
  // recipient title.
  const agent = useAtomValue(recipientTitleAtom) ?? say('Active Agent');
  const { selection } = draft;
  // This is worked out even when something is selected, but `state`, `hint` and `offersPicking`
  // are then left unused.
  const { state, hint, offersPicking } = guidance(view);
  return (
    <Sheet
      title={say('Selected Component & Agent Message')}
      note={selection ? `<${selection.tag_name}>` : state}
    >
      {selection ? (
        <PickedCard selection={selection} />
      ) : (
        <div className="inspect-hint">
          <p>{hint}</p>
          {offersPicking && (
            <Button size="small" onClick={() => tab.setPicking(true)}>
              {say('Enable Select Component')}
            </Button>
          )}
        </div>
      )}
      <NoteForm
        tab={tab}
        rows={3}
        label={say('Message for ') + agent}
        placeholder={withShortcut(
          selection
            ? say('Describe what to change or fix on "{p0}" (⌘+Enter to send with screenshot)…', {
                p0: selection.component_id,
              })
            : say('Optional note about the current GUI screen (⌘+Enter to send with screenshot)…'),
          '⌘+Enter',
          formatKeybinding('mod+enter'),
        )}
        canSend={hasSomethingToSend(draft)}
        sendLabel={say('Send Component & Note to {p0}', { p0: agent })}
        sendingLabel={say('Capturing Screen & Sending…')}
        sendTooltip={inRuntimeFolder(
          say(
            'Capture live preview screenshot (.agents/runtime/preview-screen.png), write ui_selection + note into debug-context.json, and send prompt to focused AI Agent',
          ),
          tab.project.targetId,
        )}
      >
        <SavedScreenshot path={view.lastSavedScreenshot} />
      </NoteForm>
    </Sheet>
  );
}

/**
 * Condenses a selection into short facts, each built only if the member it needs is there, since
 * several of them can be null or absent.
 */
function PickedCard({ selection }: { selection: PickedElement }) {
  const {
    bounds,
    framework_component,
    component_chain,
    computed_styles: styles,
    parent_layout: parent,
  } = selection;
  // At most three names are kept: a chain of Button, Toolbar, App and Root reads `<Button> in
  // <Toolbar> in <App>`. An empty or missing chain falls back to the component alone, and the fact
  // below is left without text if `framework_component` is empty, whatever the chain holds.
  const chain = component_chain?.length ? component_chain.slice(0, 3) : [framework_component];
  // `row` is the CSS default and is left out, so a parent with `column` ends in " (column)" and
  // one with `row` shows only its display value.
  const direction =
    parent?.flexDirection && parent.flexDirection !== 'row' ? ` (${parent.flexDirection})` : '';
  return (
    <SelectionCard
      name={selection.component_id}
      beside={bounds && <Tag>{`${bounds.width}×${bounds.height} @ ${bounds.x},${bounds.y}`}</Tag>}
      facts={[
        [say('selector:'), selection.selector],
        [say('component:'), framework_component && chain.map((name) => `<${name}>`).join(' in ')],
        [say('source:'), sourcePlace(selection)],
        [say('styles:'), styles && `${styles.display} · ${styles.fontSize} · pad ${styles.padding}`],
        [say('parent:'), parent && `<${parent.tag}> ${parent.display}${direction}`],
      ]}
    />
  );
}

/** What stands in place of a picked element. */
function guidance(view: InspectView): { state: string; hint: string; offersPicking?: boolean } {
  const isLive = presentationOf(view) === 'live';
  // This test comes before the one for the mode, because picking in a live app needs an attached
  // window. No picking button is offered here, even when `inspectMode` is off.
  if (isLive && view.liveState?.status !== 'attached') {
    const hint = say(
      'Launch the app to pick components in its real window, or write a general UI note below.',
    );
    return { state: say('App not running'), hint };
  }
  // From here on there is something to pick from, either an attached window or the preview, and
  // only the wording depends on which.
  if (!view.inspectMode) {
    const hint = isLive
      ? say(
          'Bring the app to the state you want, then switch to Select Component and click an element in the app window.',
        )
      : say(
          'Switch to Select Component mode in the toolbar to pick a specific widget, or write a general UI note below.',
        );
    // Of the states here, this alone offers the button, which calls `setPicking(true)`; once
    // `inspectMode` is on, the next render takes the path below.
    return { state: say('Interact mode'), hint, offersPicking: true };
  }
  const hint = isLive
    ? say(
        'Click any element in the app window to lock its selector, React component, source location, and a screenshot.',
      )
    : say(
        'Click any component in the GUI preview on the left to lock its CSS selector, layout bounds, and live screenshot.',
      );
  return { state: isLive ? say('Click in app window') : say('Click preview'), hint };
}
