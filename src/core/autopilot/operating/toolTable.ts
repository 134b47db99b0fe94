/*
 * Describes to the model the tools with which it can read and operate a terminal. Each entry joins
 * a name and an instruction to a parameter schema. The recovery loop hands the whole table to the
 * model and passes the calls that come back to executeTerminalTool, so a name changed here has to
 * be changed in the prompts that mention it too. Limits stand in constants that are spread into
 * the schemas.
 */
import type { ToolSpec } from '../../models/calls/records';
import { toolParameters } from '../../models/calls/toolParameters';
import { ALLOWED_TERMINAL_KEYS } from '../screen/keys';

/**
 * The choices of finish_decision. The const assertion keeps them as literal strings, so a type can
 * be derived from the list. The last two are meant for reviews in which no keys were sent.
 */
export const OUTCOMES = ['approved', 'denied', 'answered', 'left_to_user', 'reviewed'] as const;
/**
 * Spread into the schema as its minimum and maximum, so the property names must stay those of JSON
 * Schema.
 */
export const READ_ROWS = { minimum: 10, maximum: 120 };
/**
 * The default of 220 in the tool's description equals TOOL_OBSERVE_MS, but is plain text: a change
 * to that constant does not reach it.
 */
export const KEYS_WAIT_MS = { minimum: 50, maximum: 2000 };
/**
 * The lower bound is higher than for keys, 150 against 50, as waiting is all that this tool does
 * before it reads. The described default of 400 lies within the range.
 */
export const OBSERVE_WAIT_MS = { minimum: 150, maximum: 2000 };

/**
 * Sets no length in the schema. Limits such as "at most 20 words" are requests to the model in the
 * description, so code that uses such a text has to cut it itself, as typeTextTool does with 2000.
 */
const text = (description: string) => ({ type: 'string', description });

/** All that a model can do to a terminal. */
export const AUTOPILOT_TERMINAL_TOOLS: readonly ToolSpec[] = [
  {
    name: 'read_terminal',
    description:
      'Read the live terminal screen, agent status, cursor coordinates, composer state, and lifecycle work sequence.',
    parameters: toolParameters({
      max_rows: {
        type: 'integer',
        ...READ_ROWS,
        description: 'Maximum recent rows to inspect (default 60).',
      },
    }),
  },
  {
    name: 'respond_permission',
    description:
      'Answer a standard permission menu using Kest’s verified one-time approve or deny keystrokes. Never selects "always allow".',
    parameters: toolParameters(
      {
        decision: {
          type: 'string',
          enum: ['approve', 'deny'],
          description: 'Use "approve" for safe one-time approval, or "deny" at Maximum autonomy.',
        },
        reason: text('Short explanation (at most 20 words).'),
      },
      ['decision', 'reason'],
    ),
  },
  {
    name: 'send_keys',
    description:
      'Send structured navigation or selection keys to operate interactive TUI menus, Workspace Trust dialogs, AskUserQuestion choices, autocomplete popups, or unsubmitted composer prompts.',
    parameters: toolParameters(
      {
        keys: {
          type: 'array',
          items: { type: 'string', enum: ALLOWED_TERMINAL_KEYS },
          minItems: 1,
          maxItems: 12,
          description:
            'Ordered key tokens to press (e.g. ["Enter"], ["ArrowDown", "Enter"], ["Escape", "Enter"]).',
        },
        wait_ms: {
          type: 'integer',
          ...KEYS_WAIT_MS,
          description:
            'Milliseconds to wait after sending keys before reading back the screen (default 220).',
        },
        reason: text('Short explanation of what these keys do.'),
      },
      ['keys', 'reason'],
    ),
  },
  {
    name: 'type_text',
    description:
      'Type a single-line printable response into the coding agent composer and optionally press Enter after a short settle delay.',
    parameters: toolParameters(
      {
        text: text('Single-line reply text to type into the composer.'),
        submit: { type: 'boolean', description: 'Whether to press Enter after typing (default true).' },
        reason: text('Short explanation of why this response keeps the task moving.'),
      },
      ['text', 'reason'],
    ),
  },
  {
    name: 'wait_and_observe',
    description:
      'Wait briefly for a TUI redraw or transition to settle and return the refreshed terminal snapshot.',
    parameters: toolParameters({
      ms: {
        type: 'integer',
        ...OBSERVE_WAIT_MS,
        description: 'Milliseconds to wait before reading the screen (default 400).',
      },
    }),
  },
  {
    name: 'finish_decision',
    description:
      'Conclude this Autopilot terminal review and record the final decision in the Autopilot log.',
    parameters: toolParameters(
      {
        outcome: {
          type: 'string',
          enum: OUTCOMES,
          description:
            'Final outcome matching the action taken (or left_to_user / reviewed if no keys were sent).',
        },
        request: text('Short summary of the prompt or menu shown on screen (at most 30 words).'),
        answer: text('Summary of the option selected, keys sent, or text typed (when applicable).'),
        reason: text('Concise rationale (at most 25 words).'),
      },
      ['outcome', 'reason'],
    ),
  },
];
