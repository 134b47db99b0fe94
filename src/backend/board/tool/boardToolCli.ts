/*
 * Maps the first word of the command line to an operation, runs it, prints its answer and turns
 * the verdict into an exit status. The operations are wrapped by judged or plain, which give them
 * one shape: a text to print and whether it succeeded. Flags are looked up in the raw words when
 * an operation asks for them, so an unknown flag raises no complaint. Thrown errors come out as
 * JSON too, with ok set to false.
 */
import { errorText } from '../../../shared/errorText';
import { app_control } from '../apps/control';
import { app_deploy } from '../apps/deploy';
import { diagnose_app } from '../apps/diagnosis';
import { boot_backup } from '../boot/backup';
import { boot_deploy } from '../boot/deploy';
import { boot_status } from '../boot/status';
import { board_actuate } from '../hardware/actuation';
import { ensure_board_agent } from '../hardware/agent';
import { board_inventory } from '../hardware/inventory';
import { blink_identify, restore_safe_state } from '../hardware/leds';
import { provision_board_profile, pull_board_profile } from '../hardware/profile';
import { validate_board_profile } from '../hardware/profileValidation';
import { generate_run_report } from '../hardware/runReport';
import { board_twin } from '../hardware/twin';
import { probe_usb_connections } from '../link/usbProbe';
import { verify_language_build_and_deploy } from '../toolchains/languageVerification';
import { check_or_setup_toolchain } from '../toolchains/toolchainCheck';
import { checkWiring, full_status, statusReport } from './fullStatus';

interface Flags {
  has(flag: string): boolean;
  /** Nothing when it is absent or empty. */
  value(flag: string): string | undefined;
}

type Subcommand = (flags: Flags) => Promise<{ output: string; succeeded: boolean }>;

const asJson = (answer: unknown) => JSON.stringify(answer, null, 2);

/**
 * Pairs an operation with its own test of success, since not every answer has an ok member. The
 * answer is printed in full whether or not it passes. The wrapper is async, so even an operation
 * that throws at once gives a rejected promise, which runBoardToolCli catches.
 */
function judged<T>(operation: (flags: Flags) => Promise<T>, isGood: (answer: T) => unknown): Subcommand {
  return async (flags) => {
    const answer = await operation(flags);
    return { output: asJson(answer), succeeded: Boolean(isGood(answer)) };
  };
}

/**
 * A missing ok counts as failure, because undefined becomes false.
 */
const plain = (operation: (flags: Flags) => Promise<{ ok?: unknown }>) => judged(operation, ({ ok }) => ok);

/**
 * The one subcommand that prints a report for people unless --json is given. It installs and
 * test-compiles only on request, unlike the toolchain subcommand, which does both.
 */
const status: Subcommand = async ({ has }) => {
  const answer = await full_status(has('--install'), has('--compile-check'));
  return { output: has('--json') ? asJson(answer) : statusReport(answer), succeeded: answer.overall_ready };
};

const toolchain = judged(
  ({ value }) => check_or_setup_toolchain(true, true, value('--lang')),
  ({ ready }) => ready,
);

/**
 * An operation listed by its bare name is called with the flags as its first argument; one that
 * expects something else needs an arrow function around it. A brightness is passed on only when it
 * reads as a plain decimal: "-5" and ".5" pass, while "5." and "1e3" become undefined. A Map,
 * unlike a plain object, finds no inherited names such as "constructor".
 */
const SUBCOMMANDS = new Map(
  Object.entries({
    usb: judged(probe_usb_connections, () => true),
    doctor: judged(checkWiring, ({ ethernet_ssh }) => ethernet_ssh.connected),
    identify: plain(blink_identify),
    'safe-state': plain(restore_safe_state),

    toolchain,
    'setup-toolchain': toolchain,
    'test-lang': plain(({ value, has }) =>
      verify_language_build_and_deploy(value('--lang'), !has('--no-deploy')),
    ),

    'validate-profile': plain(({ value, has }) =>
      validate_board_profile(value('--profile'), has('--check-target')),
    ),
    'provision-board-profile': plain(provision_board_profile),
    'pull-board-profile': plain(pull_board_profile),

    'ensure-board-agent': plain(({ has }) => ensure_board_agent(!has('--no-daemon'))),
    twin: plain(board_twin),
    inventory: plain(board_inventory),
    actuate: plain(({ value }) =>
      board_actuate({
        action: value('--action'),
        led: value('--led'),
        brightness: /^[-+]?\d*\.?\d+$/.exec(value('--brightness') ?? '')?.[0],
        button: value('--button'),
      }),
    ),
    'generate-run-report': plain(({ value }) =>
      generate_run_report(value('--app'), value('--title'), value('--output')),
    ),

    'app-deploy': plain(({ value, has }) =>
      app_deploy({
        project_dir: value('--project'),
        app_id: value('--app'),
        target_bin_path: value('--target-bin'),
        mode: value('--mode'),
        force_fail_oracle: has('--force-fail-oracle'),
      }),
    ),
    'app-ctl': plain(({ value }) =>
      app_control({
        action: value('--action') ?? 'start',
        app_id: value('--app'),
        target_path: value('--path'),
      }),
    ),
    diagnose: plain(({ value }) =>
      diagnose_app({ target_bin_or_app_id: value('--app'), args_str: value('--args') ?? '' }),
    ),

    'boot-status': plain(boot_status),
    'boot-backup': plain(({ has }) => boot_backup(has('--include-kernel-host'))),
    'boot-deploy': plain(({ value }) =>
      boot_deploy({ component: value('--component'), local_file: value('--file') }),
    ),
  }),
);

/** Runs one operation of the board link, prints its answer, and answers the exit status. */
export async function runBoardToolCli(argv: readonly string[]): Promise<0 | 1> {
  // No word, an unknown word or a leading flag all lead to the status, so "--json" alone prints
  // the status as JSON.
  const subcommand = SUBCOMMANDS.get(argv[0] ?? '') ?? status;
  const { output, succeeded } = await subcommand({
    has: (flag) => argv.includes(flag),
    // An empty value becomes undefined, so that defaults set with ?? or in a parameter list take
    // effect.
    value: (flag) => getFlagValue(argv, flag) || undefined,
  }).catch((error) => ({ output: asJson({ ok: false, error: errorText(error) }), succeeded: false }));
  process.stdout.write(`${output}\n`);
  return succeeded ? 0 : 1;
}

/** The word after a flag, whatever it looks like; else what follows "<flag>=". */
export function getFlagValue(args: readonly string[], flag: string, fallback = ''): string {
  // The first occurrence counts. With "--app --json" the value of --app is "--json". A flag that
  // is the last word has no next one, and the search goes on with the "=" form.
  const next = args.includes(flag) ? args[args.indexOf(flag) + 1] : undefined;
  // Only the prefix is cut off, so "--args=a=b" gives "a=b". "--app=" gives an empty text and not
  // the fallback, which is for a flag found in neither form.
  return next ?? args.find((word) => word.startsWith(`${flag}=`))?.slice(flag.length + 1) ?? fallback;
}
