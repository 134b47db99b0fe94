/*
 * Describes to the model the tools of the goal chat, in one list for reading and one for
 * proposals. `goalChat.ts` passes the reading tools with every tool loop and adds the proposals
 * only while the run is running; the calls then go to `executeTool` of `ChatTools`. Names and
 * descriptions are what the model chooses by, so a changed wording can change which tool it calls,
 * and a changed name must be matched where the calls are carried out.
 */
import type { ToolSpec } from '../../models/calls/records';
import { toolParameters } from '../../models/calls/toolParameters';

/**
 * `least` and `most` go into the schema of `max_rows`. `usual` does not: the description there
 * spells out 60 by hand, so the two must be changed together.
 */
export const TERMINAL_ROWS = { least: 15, usual: 60, most: 120 };

/**
 * One string property. `mode` spreads the result to add its `enum` to it.
 */
const text = (description: string) => ({ type: 'string', description });
/**
 * Hands on the name of every property, where `read_agent_terminal` lists only `session_id` and so
 * leaves `max_rows` optional. A model may still omit one: in the chat's test a steering proposal
 * without a `reason` gets its card.
 */
const allOf = (properties: object) => toolParameters(properties, Object.keys(properties));

/**
 * Two of these take no arguments. The run is fixed when `ChatTools` is made, so the model has no
 * way to name another one there.
 */
export const GOAL_CHAT_READ_TOOLS: readonly ToolSpec[] = [
  {
    name: 'get_goal_state',
    description:
      'Read the complete live snapshot of this Autopilot Goal Run: goal text, status, participants (state, live status, worktree, durations, watchdog health check, summaries), recorded commands, pending user decisions, and recent Autopilot reviewer log entries for this Goal.',
    parameters: toolParameters({}),
  },
  {
    name: 'read_agent_terminal',
    description:
      'Read the live rendered terminal screen rows of one participating coding agent in this Goal Run.',
    parameters: toolParameters(
      {
        session_id: text('Session ID of a participant in this Goal Run.'),
        max_rows: {
          type: 'integer',
          minimum: TERMINAL_ROWS.least,
          maximum: TERMINAL_ROWS.most,
          description: 'Maximum recent rendered rows to return (default 60).',
        },
      },
      ['session_id'],
    ),
  },
  {
    name: 'get_project_git_status',
    description:
      'Read local Git branch, worktrees, uncommitted changes, and recent local commits for this Goal project (never touches GitHub/network).',
    parameters: toolParameters({}),
  },
];

/** None of them does anything: each makes a card for the user to confirm. */
export const GOAL_CHAT_WRITE_PROPOSAL_TOOLS: readonly ToolSpec[] = [
  {
    name: 'propose_steer_agent',
    description:
      'Create a confirmation card proposing a concrete corrective or follow-up instruction to send to a participating coding agent. Does NOT write to the terminal until the user clicks Confirm.',
    parameters: allOf({
      session_id: text('Target participant sessionId in this Goal Run.'),
      instruction: text('Single-line actionable instruction to send to the agent once confirmed.'),
      reason: text('Short rationale explaining why this instruction helps.'),
    }),
  },
  {
    name: 'propose_update_goal',
    description:
      'Create a confirmation card proposing to append guidance to or replace the active Goal Run text. Does NOT mutate the Goal until the user clicks Confirm.',
    parameters: allOf({
      goal_text: text('New guidance to append or complete replacement Goal text.'),
      mode: {
        ...text('Use "append" to add constraints/clarifications, or "replace" to rewrite the Goal.'),
        enum: ['append', 'replace'],
      },
      reason: text('Short rationale for changing the Goal.'),
    }),
  },
  {
    name: 'propose_resume_goal',
    description:
      'Create a confirmation card proposing to wake settled or idle participants and continue the active Goal Run with a directive. Does NOT execute until confirmed.',
    parameters: allOf({
      directive: text(
        'Short continuation directive describing what remaining work Autopilot should focus on.',
      ),
      reason: text('Short rationale for resuming the Goal Run.'),
    }),
  },
  {
    name: 'propose_stop_goal',
    description:
      'Create a confirmation card proposing to stop the active Goal Run and generate its final report. Does NOT stop the Goal until confirmed.',
    parameters: allOf({ reason: text('Short rationale for stopping the Goal Run.') }),
  },
];
