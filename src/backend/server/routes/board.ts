/*
 * Connects the HTTP addresses for setup, boot images and live hardware with the functions of the
 * board modules. A handler picks its arguments from the query or the body, awaits the board
 * function and hands the result on as JSON; no state is kept here. Missing arguments get their
 * defaults here: without `lang` the toolchain route takes "all", and without `deploy` the language
 * test deploys. That second default applies to a missing member only, so a `deploy` of null counts
 * as false.
 */
import { trimmed } from '../../../shared/jsonValues';
import { boot_backup } from '../../board/boot/backup';
import { boot_deploy } from '../../board/boot/deploy';
import { boot_status } from '../../board/boot/status';
import { board_actuate } from '../../board/hardware/actuation';
import { board_inventory } from '../../board/hardware/inventory';
import { blink_identify } from '../../board/hardware/leds';
import { provision_board_profile, pull_board_profile } from '../../board/hardware/profile';
import { generate_run_report, runRecordFolder } from '../../board/hardware/runReport';
import { board_twin } from '../../board/hardware/twin';
import { full_status } from '../../board/tool/fullStatus';
import { verify_language_build_and_deploy } from '../../board/toolchains/languageVerification';
import { check_or_setup_toolchain } from '../../board/toolchains/toolchainCheck';
import { json } from '../answers';
import type { RouteTable } from '../router';

/** Setting the board up, its boot images, and its live hardware. */
export const boardRoutes = {
  'GET /api/setup/status': async ({ search }) => json(await full_status(false, search.includes('compile=1'))),
  'POST /api/setup/identify': async () => json(await blink_identify()),
  'POST /api/setup/toolchain': async ({ body }) =>
    json(await check_or_setup_toolchain(true, true, trimmed(body.lang) || 'all')),
  'POST /api/setup/test-lang': async ({ body: { lang, deploy = true } }) =>
    json(await verify_language_build_and_deploy(trimmed(lang), Boolean(deploy))),
  'GET /api/setup/board-profile': async () => json(await pull_board_profile()),
  'POST /api/setup/board-profile': async () => json(await provision_board_profile()),

  'GET /api/setup/boot-status': async () => json(await boot_status()),
  'POST /api/setup/boot-backup': async () => json(await boot_backup(false)),
  // Whatever stands there is taken as given: a value that counted as none would redeploy other images than were meant.
  'POST /api/setup/boot-deploy': async ({ body }) =>
    json(await boot_deploy(String(body.component ?? ''), String(body.file ?? ''))),

  'GET /api/board/twin': async () => json(await board_twin()),
  'GET /api/board/inventory': async () => json(await board_inventory()),
  'POST /api/board/actuate': async ({ body }) => json(await board_actuate(body)),
  'POST /api/apps/run-report': async ({ body }) => {
    // The client may name the output path, but the root allowed for it is set here and never read
    // from the body. `app` serves as a second name for the application when `app_id` is empty.
    const answer = await generate_run_report({
      app_id: trimmed(body.app_id) || trimmed(body.app),
      title: trimmed(body.title),
      output_path: String(body.output_path ?? ''),
      allowed_output_root: runRecordFolder(),
    });
    // The status is set by hand, so that a failed report arrives as 400 with the same record as
    // its body.
    return { json: answer, status: answer.ok ? 200 : 400 };
  },
} satisfies RouteTable;
