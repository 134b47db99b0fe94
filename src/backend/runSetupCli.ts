/*
 * Turns the command line into one of four outcomes: the usage text, a one-shot operation, a
 * running service, or the injection of the harness followed by a setup report. They are tried in
 * that order, and the first that applies decides the exit status. Serving and reporting share the
 * same injection but treat its failure differently.
 */
import { resolve } from 'node:path';
import { endChildrenOnSignals } from '../node/process/childGroup';
import { runOneShot } from './commandLine/oneShot';
import { parseSetupArgs, type SetupOptions } from './commandLine/options';
import { serve } from './commandLine/serve';
import { setupReport } from './commandLine/setupReport';
import { backendState, isInstalledApplication } from './context';
import { expandHome } from './paths/expandHome';
import type { InjectionResult } from './projectModel/injection/injectIntoProject';
import { ALL_SUPPORTED_LANGS } from './projectModel/rules/stacks';
import { type BackendServices, backendRoutes, createServices } from './services';

/** Runs the command line and answers the exit status. */
export async function runSetupCli(args: readonly string[]): Promise<0 | 1> {
  const options = parseSetupArgs(args);
  const services = createServices();
  if (options.help) {
    console.log(usageText(ALL_SUPPORTED_LANGS));
    return 0;
  }
  if (!options.serve) endChildrenOnSignals();
  const done = await runOneShot(options, services);
  // Undefined means that no one-shot operation took place and the run goes on; false is a failed
  // operation and ends with status 1.
  if (done !== undefined) return done ? 0 : 1;
  if (options.serve) {
    // The harness is injected, or given up on, before the service starts.
    await prepareToServe(options, services);
    await serve(backendRoutes(services), services.programs, options);
    return 0;
  }
  return report(options, services);
}

/**
 * The folder given with --init is the target, with the home folder expanded before the path is
 * resolved; without it the target is the application's root.
 */
function injectHarness(options: SetupOptions, { model }: BackendServices): Promise<InjectionResult> {
  return model.inject(options.init ? resolve(expandHome(options.init)) : backendState.ROOT, {
    lang: options.lang,
    skip_docs: options.skipDocs,
    skip_skill: options.skipSkill,
  });
}

/** An installed application's folder is often read-only, and no project: the service is worth more than its harness. */
async function prepareToServe(options: SetupOptions, services: BackendServices): Promise<void> {
  // An explicit --init still injects, even in an installed application.
  if (!options.init && isInstalledApplication()) return;
  // A failure is only logged, so that serving goes on. In a report the same failure rejects and
  // ends the run.
  await injectHarness(options, services).catch((error: Error) => {
    console.error(`The agent harness could not be injected: ${error.message}`);
  });
}

async function report(options: SetupOptions, services: BackendServices): Promise<0 | 1> {
  const injected = await injectHarness(options, services);
  // Asked for after the injection, so the status describes the folder as the injection left it.
  const status = await services.setupStatus();
  console.log(
    options.json ? JSON.stringify({ ...status, injected }, null, 2) : setupReport(status, injected),
  );
  // Readiness alone sets the exit status; the injection's result appears just in the output.
  return status.overall_ready ? 0 : 1;
}

/**
 * Help text only: the parser is not given this table, so an option added here must also be made
 * known to it.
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

/**
 * The stacks are passed in, so the --lang row follows the supported list instead of repeating it.
 */
function usageText(stacks: Iterable<string>): string {
  const rows = [
    ...OPTIONS,
    ['--lang <LANG>', `Starter stack (${[...stacks].join('|')})`],
    ['--json', 'Output JSON setup report'],
  ];
  // The longest option in the table, "--import-existing <DIR>", has 23 characters, which leaves
  // two spaces before its description. A text of 25 or more would run into it.
  const lines = rows.map(([option = '', description]) => `  ${option.padEnd(25)}${description}`);
  return ['Usage: setup_project [options]', ...lines].join('\n');
}
