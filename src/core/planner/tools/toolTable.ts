/*
 * Declares, as plain data, the five tools offered to the planner model, with a JSON schema for the
 * parameters of each. The table is built once when the module loads, from a few shared type
 * fragments and a helper that wraps properties into an object schema. It runs nothing itself: the
 * limits in the descriptions are text for the model, and the functions that carry out a tool check
 * the arguments again.
 */
import type { ToolSpec } from '../../models/calls/records';

/**
 * These fragments are shared by many properties. Where a description or enum is added, the
 * fragment is spread into a new object, so the shared one stays as it is. They must stand above
 * the table, which reads them while the module loads.
 */
const TEXT = { type: 'string' };
const NUMBER = { type: 'number' };
const FLAG = { type: 'boolean' };
/**
 * Holds the same TEXT object as its item schema, so a change to TEXT reaches the lists of strings
 * too.
 */
const TEXTS = { type: 'array', items: TEXT };

/**
 * Ranges and names here repeat what the code enforces and must be changed together with it. The
 * match limit of 1 to 50 with 25 as default is applied in the file search, the commit limit of 1
 * to 30 with 10 as default in the git tool, and the four operations are the cases of its switch.
 */
export const PLANNER_TOOLS: ToolSpec[] = [
  {
    name: 'list_dir',
    description:
      'List files and subdirectories inside a relative directory of the delivery worktree (read-only, confined to the worktree).',
    parameters: record({
      path: {
        ...TEXT,
        description: 'Optional relative directory path inside the delivery worktree (defaults to ".").',
      },
    }),
  },
  {
    name: 'read_file',
    description:
      'Read a text file by relative path inside the delivery worktree (up to 16 KB) to inspect specs, configs, scripts, or source files.',
    parameters: record(
      { path: { ...TEXT, description: 'Relative file path inside the delivery worktree.' } },
      ['path'],
    ),
  },
  {
    name: 'search_files',
    description:
      'Search for a literal text query across text files inside the delivery worktree (read-only, confined to the worktree).',
    parameters: record(
      {
        query: { ...TEXT, description: 'Non-empty literal substring to search for.' },
        path: {
          ...TEXT,
          description: 'Optional relative subdirectory or file path inside the delivery worktree.',
        },
        caseSensitive: { ...FLAG, description: 'Whether matching is case-sensitive (default false).' },
        maxMatches: { ...NUMBER, description: 'Maximum matching lines to return (1-50, default 25).' },
      },
      ['query'],
    ),
  },
  {
    name: 'git_inspect',
    description:
      'Run a structured, read-only git inspection inside the delivery worktree (status, log, diff_stat, or show_commit).',
    parameters: record(
      {
        operation: {
          ...TEXT,
          enum: ['status', 'log', 'diff_stat', 'show_commit'],
          description: 'Read-only git operation to run.',
        },
        limit: {
          ...NUMBER,
          description: 'For operation="log": number of commits to show (1-30, default 10).',
        },
        path: {
          ...TEXT,
          description: 'Optional relative path inside the delivery worktree for log or diff_stat.',
        },
        ref: {
          ...TEXT,
          description:
            'For operation="show_commit": commit hash or ref (e.g. HEAD, HEAD~1, origin/fix/my-branch).',
        },
      },
      ['operation'],
    ),
  },
  {
    name: 'submit_plan',
    description:
      'Submit the final structured acceptance plan JSON once you have gathered the necessary project context.',
    parameters: record(
      {
        summary: { ...TEXT, description: '1-2 sentence plan summary.' },
        doneWhen: {
          type: 'array',
          items: record(
            {
              id: TEXT,
              text: TEXT,
              verification: { ...TEXT, enum: ['deterministic', 'human_visual', 'hardware', 'human_review'] },
              gateIds: TEXTS,
            },
            ['id', 'text', 'verification'],
          ),
        },
        gates: {
          type: 'array',
          items: record(
            {
              id: TEXT,
              label: TEXT,
              executable: TEXT,
              argv: TEXTS,
              cwdRel: TEXT,
              timeoutMs: NUMBER,
              required: FLAG,
              allowNetwork: FLAG,
              watchedIgnoredPaths: TEXTS,
            },
            ['id', 'label', 'executable', 'argv', 'required'],
          ),
        },
        policy: record({
          mode: { ...TEXT, enum: ['final_only', 'every_k_turns'] },
          turnInterval: NUMBER,
          maxGateRetries: NUMBER,
        }),
      },
      ['summary', 'doneWhen', 'gates'],
    ),
  },
];

/**
 * Being a function declaration, it is hoisted, so the table above can call it before this point.
 */
function record(properties: Record<string, object>, required?: string[]): object {
  // Without a list of required names the key is left out altogether, as for list_dir and for the
  // policy of a plan, where each property is optional.
  return { type: 'object', properties, ...(required && { required }) };
}
