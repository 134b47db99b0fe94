/*
 * Lists the tools that the guide's model may call, with the descriptions by which it chooses and
 * the schemas of their arguments. The same list goes to the tool loop and serves the executor for
 * finding a call by name. Several tools build on each other: search_docs yields ids for read_doc,
 * whose outline yields sections, and get_ui_state yields live refs for highlight_component. The
 * type of tool names is derived from the list, so a new tool starts here and the compiler then
 * asks for its function.
 */
import { GUIDE_UI_SCOPES } from '../../../shared/guide/commands';
import type { ToolSpec } from '../../models/calls/records';
import { toolParameters } from '../../models/calls/toolParameters';

/**
 * Builds the schema of a text argument. Without a description the key is left out altogether,
 * because spreading undefined adds nothing: text() gives just { type: 'string' }.
 */
const text = (description?: string) => ({ type: 'string', ...(description && { description }) });

/**
 * The descriptions are working parts, since the model decides by them when to call a tool and in
 * which order. The second argument of toolParameters names the required arguments, but a model may
 * still leave one out or send another type, so the executor checks the values again. The ref forms
 * ui:<n> and iframe:<n> also stand in the system prompt and in the executor's error text, and a
 * change must cover all of them.
 */
export const GUIDE_TOOL_SPECS = [
  {
    name: 'search_docs',
    description:
      'Searches the Pelm help manual and documents. Call it first when the user asks how to do something or what a feature means and you do not yet know the right chapter.',
    parameters: toolParameters(
      { query: text('Search words.'), kind: { ...text(), enum: ['doc', 'skill'] } },
      ['query'],
    ),
  },
  {
    name: 'read_doc',
    description:
      'Reads a document. Without a section it gives the outline; call it again with a section_id from the outline to get that section. Use it after search_docs, or with an id from the manual index.',
    parameters: toolParameters({ doc_id: text(), section: text('section_id from the outline.') }, ['doc_id']),
  },
  {
    name: 'list_ui_components',
    description:
      'Lists the static workbench panels and their entry components with ids; highlighting one of these switches to its view by itself. For controls now on screen inside open dialogs, forms or dynamic lists (such as Autopilot Management) use get_ui_state.',
    parameters: toolParameters({ panel: text('Optional panel id to narrow.') }, []),
  },
  {
    name: 'get_ui_state',
    description:
      'Inspects what is visible now and returns the live interactive controls (visibleControls, with ui:<n> or iframe:<n> refs) of the active modal dialog or of the workbench. Call it when the answer depends on what the user sees right now, and before highlighting or focusing a control inside an open dialog or form.',
    parameters: toolParameters(
      {
        scope: {
          ...text(
            'Default "auto": the topmost open modal dialog if one is open, otherwise the workbench and the active embedded page.',
          ),
          enum: GUIDE_UI_SCOPES,
        },
        query: text('Optional filter words, matched against control labels, roles, sections and test ids.'),
      },
      [],
    ),
  },
  {
    name: 'highlight_component',
    description:
      'Highlights a component or a live control on screen, also over modal dialogs. With focus true it also moves the keyboard focus there.',
    parameters: toolParameters(
      {
        component_id: text(
          'A static id from list_ui_components, or a live ref (ui:<n>, iframe:<n> or testid:<id>) from get_ui_state.',
        ),
        title: text(),
        message: text('Short callout text.'),
        focus: {
          type: 'boolean',
          description: 'When true, the keyboard focus moves into the control if it can take it.',
        },
      },
      ['component_id'],
    ),
  },
  {
    name: 'clear_highlight',
    description: 'Removes the current highlight. Call it when the demonstration is finished.',
    parameters: toolParameters({}, []),
  },
  {
    name: 'get_operation_log',
    description:
      "Reads the user's recent workbench actions. Call it when the user asks what they just did or why something happened.",
    parameters: toolParameters({ limit: { type: 'number' }, category: text() }, []),
  },
  {
    name: 'get_guide_memory',
    description:
      'Reads saved notes and the context of earlier sessions. Call it only when the user refers to earlier sessions or to their preferences.',
    parameters: toolParameters({}, []),
  },
  {
    name: 'save_guide_note',
    description:
      'Saves a short note about a preference of the user for later sessions. Call it only when the user explicitly asks you to remember something.',
    parameters: toolParameters({ text: text(), category: text() }, ['text']),
  },
] as const satisfies readonly ToolSpec[];

/**
 * This works only because the list is declared "as const satisfies". Annotated as ToolSpec[] its
 * names would widen to string, and the executor's table would no longer be checked for a missing
 * tool.
 */
export type GuideToolName = (typeof GUIDE_TOOL_SPECS)[number]['name'];
