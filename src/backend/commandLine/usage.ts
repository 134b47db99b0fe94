/**
 * Builds the help text of the command line: a usage line, then one aligned row for each option.
 * The fixed rows stand in this table, while the row for the starter stacks is made at each call
 * from the names that the caller passes.
 */
const OPTIONS: [option: string, description: string][] = [
  ['--serve', 'Launch the visual setup wizard web UI on http://127.0.0.1:8772'],
  ['--port <PORT>', 'Port for --serve (default: 8772)'],
  ['--init <DIR>', 'Initialize/inject skill, toolchain config, and harness into DIR'],
  ['--import-existing <DIR>', 'Non-destructively inspect and import an existing project'],
  ['--inspect <DIR>', 'Inspect an existing project and output JSON'],
  ['--create-desktop <DIR>', 'Create and register a Desktop Host OS project'],
  ['--deploy <DIR>', 'Run unified build & deploy/verify pipeline'],
  ['--diagnose <DIR>', 'Run unified crash & error diagnosis'],
  ['--debug-context <DIR>', 'Read/collect current .agents/runtime/debug-context.json'],
  ['--clean-debug <DIR>', 'Clean ephemeral debug artifacts (.agents/runtime/*)'],
  ['--skip-docs', 'Skip injecting versioned documentation'],
  ['--skip-skill', 'Skip injecting board AI skill'],
];

export function usageText(stacks: Iterable<string>): string {
  const rows = [
    ...OPTIONS,
    ['--lang <LANG>', `Starter stack (${[...stacks].join('|')})`],
    ['--json', 'Output JSON setup report'],
  ];
  // The option column is 25 wide. The longest fixed option has 23 characters and keeps two blanks;
  // padEnd cuts nothing, so a longer one would push its description out of line.
  const lines = rows.map(([option = '', description]) => `  ${option.padEnd(25)}${description}`);
  return ['Usage: setup_project [options]', ...lines].join('\n');
}
