/*
 * Runs one tool call of the model and returns a text for the model with an activity line for the
 * user. The executor finds the call's name in the specs, then runs the matching function in the
 * tool table, and turns whatever is thrown into an error result. Arguments come from the model
 * unchecked, so the tools read them through filledText or a test of their own. Results are packed
 * by data, or by outcome when the answer carries an ok flag.
 */
import { errorText } from '../../../shared/errorText';
import {
  GUIDE_UI_SCOPES,
  type GuideUiAction,
  type GuideUiCommandResult,
  isDynamicGuideTargetId,
} from '../../../shared/guide/commands';
import { getUiComponentDoc, serializeUiCatalogForAgent } from '../../../shared/guide/uiCatalog';
import type { ShortcutLabels } from '../../../shared/keymap/display';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { ToolCall } from '../../models/calls/records';
import type { OperationAuditLog } from '../auditLog';
import type { GuideMemoryStore } from '../memory/guideMemoryStore';
import type { GuideDocClient } from './docClient';
import { GUIDE_TOOL_SPECS, type GuideToolName } from './toolSpecs';

/**
 * The content is JSON, except for read_doc, which passes the document's text on as it is.
 */
export interface GuideToolResult {
  /** What the model is told. */
  content: string;
  /**
   * Left out by data, so undefined means success just as false does.
   */
  isError?: boolean;
  /** What the user is told meanwhile. */
  activity: UiText;
}

export interface GuideToolParts {
  docs: Pick<GuideDocClient, 'search' | 'read'>;
  memory: Pick<GuideMemoryStore, 'getScoped' | 'saveNote' | 'recordComponentHighlight'>;
  audit: Pick<OperationAuditLog, 'query' | 'record'>;
  /** The keys as the user has them now. */
  getShortcutLabels(): ShortcutLabels;
  /** Always answers, and within a few seconds. */
  ui(persona: WorkbenchPersona, command: GuideUiAction): Promise<GuideUiCommandResult>;
}

/** Never throws: what goes wrong is the model's to hear. */
export type GuideToolExecutor = (persona: WorkbenchPersona, call: ToolCall) => Promise<GuideToolResult>;

/**
 * A tool may answer directly or with a promise. The executor awaits both alike.
 */
type Tool = (
  parts: GuideToolParts,
  persona: WorkbenchPersona,
  given: ToolCall['arguments'],
) => GuideToolResult | Promise<GuideToolResult>;

export function createGuideToolExecutor(parts: GuideToolParts): GuideToolExecutor {
  return async (persona, call) => {
    try {
      // The name is looked up in the specs, not in the table, where an inherited name such as
      // "constructor" would be found too. It also narrows the name to a key of the table.
      const spec = GUIDE_TOOL_SPECS.find(({ name }) => name === call.name);
      if (!spec) throw new Error(`Unknown tool "${call.name}".`);
      // The await matters: without it a rejected promise would leave the try block and reach the
      // caller as an exception.
      return await TOOLS[spec.name](parts, persona, call.arguments);
    } catch (error) {
      return { ...data(call.name, { error: errorText(error) }), isError: true };
    }
  };
}

/**
 * The key type makes the compiler ask for one function per spec.
 */
const TOOLS: Record<GuideToolName, Tool> = {
  search_docs: async ({ docs }, persona, given) => {
    const query = filledText(given.query) ?? '';
    // A kind other than these two is dropped, and the search runs without one.
    const kind = (['doc', 'skill'] as const).find((known) => known === filledText(given.kind));
    // Only the activity line is cut to 40 characters. The search gets the whole query.
    const activity = uiText('Searching docs for "{query}"', { query: query.slice(0, 40) });
    return data(activity, await docs.search(persona, query, kind));
  },
  read_doc: async ({ docs }, _persona, given) => {
    const [docId = '', section] = [filledText(given.doc_id), filledText(given.section)];
    return {
      content: await docs.read(docId, section),
      activity: uiText('Reading {document}', { document: section ? `${docId} / ${section}` : docId }),
    };
  },
  list_ui_components: ({ getShortcutLabels }, persona, given) =>
    data(
      uiText('Listing UI components'),
      serializeUiCatalogForAgent(persona, getShortcutLabels(), filledText(given.panel)),
    ),
  get_ui_state: async ({ ui }, persona, given) => {
    const scope = GUIDE_UI_SCOPES.find((known) => known === filledText(given.scope));
    return outcome(
      uiText('Inspecting the UI'),
      await ui(persona, { action: 'get_ui_state', scope, query: filledText(given.query) }),
    );
  },
  highlight_component: highlightComponent,
  clear_highlight: async ({ ui }, persona) =>
    outcome(uiText('Clearing highlight'), await ui(persona, { action: 'clear_highlight' })),
  get_operation_log: ({ audit }, persona, given) => {
    // A limit given as text, such as "5", is ignored.
    const limit = typeof given.limit === 'number' ? given.limit : undefined;
    return data(
      uiText('Reading recent operations'),
      audit.query({ persona, limit, category: filledText(given.category) }),
    );
  },
  get_guide_memory: ({ memory }, persona) => data(uiText('Reading guide memory'), memory.getScoped(persona)),
  save_guide_note: ({ memory }, persona, given) => {
    const saved = memory.saveNote({
      persona,
      category: filledText(given.category),
      text: filledText(given.text) ?? '',
    });
    return outcome(uiText('Saving a note'), saved.ok ? { ok: true } : { ok: false, error: saved.error });
  },
};

/**
 * The id is checked first, then the window is asked, then the answer goes to the audit log and,
 * for a catalog control, to memory. An unknown id ends before the window is asked and is not
 * logged.
 */
async function highlightComponent(
  { ui, audit, memory }: GuideToolParts,
  persona: WorkbenchPersona,
  given: ToolCall['arguments'],
): Promise<GuideToolResult> {
  const id = filledText(given.component_id) ?? '';
  // Only a literal true asks for focus. False, "true" or nothing all leave it undefined.
  const focus = given.focus === true || undefined;
  const activity = focus
    ? uiText('Focusing {control}', { control: id })
    : uiText('Highlighting {control}', { control: id });
  // A static id must be in this persona's catalog. A live ref is judged by its form alone, so
  // whether the control exists shows only in the window's answer.
  const isInCatalog = getUiComponentDoc(id, persona) !== null;
  if (!isInCatalog && !isDynamicGuideTargetId(id)) {
    const error = `Unknown component "${id}". Use list_ui_components for static workbench ids or get_ui_state for live visible control refs (ui:<n>, iframe:<n>).`;
    return outcome(activity, { ok: false, error });
  }
  const callout = { title: filledText(given.title), message: filledText(given.message) };
  const answer = await ui(persona, { action: 'highlight_component', componentId: id, ...callout, focus });
  // The window may name another component than the one asked for. The log and the memory then get
  // that id.
  const targetId = filledText(answer.componentId) ?? id;
  audit.record({
    persona,
    category: 'guide',
    action: focus ? 'highlight.focus' : 'highlight.show',
    targetId,
    status: answer.ok ? 'ok' : 'error',
    detail: answer.ok ? answer.panelId : answer.error,
  });
  // Live refs such as ui:3 stay out of memory, since they point at what is on screen now and mean
  // nothing in a later session.
  if (answer.ok && isInCatalog)
    memory.recordComponentHighlight(persona, targetId, filledText(answer.panelId));
  return outcome(activity, answer);
}

function data(activity: UiText, value: unknown): GuideToolResult {
  return { content: JSON.stringify(value), activity };
}

/**
 * The refusal stays in the content for the model to read, while isError marks it for the caller.
 */
function outcome(activity: UiText, answer: { ok: boolean; error?: string }): GuideToolResult {
  return { ...data(activity, answer), isError: !answer.ok };
}

/** Nothing for a blank text, and for what is no text. */
function filledText(value: unknown): string | undefined {
  return (typeof value === 'string' && value.trim()) || undefined;
}
