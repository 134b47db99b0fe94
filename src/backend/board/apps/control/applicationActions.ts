import { isDeepStrictEqual } from 'node:util';
import { uiText } from '../../../../shared/language/authoredText';
import type { JsonObject } from '../../../../shared/settings/records';
import { shellSingleQuote } from '../../../process/quoting';
import { refuse } from '../../../refusal';
import { type BoardRunner, failureText } from '../../link/boardShell';
import { copyOnBoard, previousPath } from '../boardFiles';
import { appOf, entriesOf } from '../registry';
import {
  ANSWERS_SOON,
  type BoardApp,
  environment,
  lastWordsOf,
  NOT_ALIVE,
  rivalUnitOf,
  runBoardAppOnce,
  startBoardApp,
  stopBoardApp,
  stopIntoSafeState,
} from '../running/lifecycle';
import { transportOf } from '../running/observation';
import { findProcesses } from '../running/processScripts';
import {
  HOME_FOLDER,
  promotedPath,
  rewriteUnit,
  unitFile,
  unitName,
  writeUnit,
} from '../running/systemdUnit';
import { type ControlAnswer, type ControlledBoard, digestIn, outputOf } from './controlled';

interface Subject extends ControlledBoard {
  app: ReturnType<typeof appOf>;
  /** Its record in the registry. */
  entry: JsonObject;
}

/** What can be done with an application that the registry knows. */
export const APPLICATION_ACTIONS = new Map<string, (subject: Subject) => Promise<ControlAnswer>>([
  ['stop', stop],
  ['start', start],
  ['restart', (subject) => stopFirst(subject).then(() => start(subject))],
  ['rollback', rollBackToPrevious],
  ['promote-systemd', promote],
]);

async function stop({ app, run }: Subject): Promise<ControlAnswer> {
  const answer = await stopIntoSafeState(app, run, ANSWERS_SOON);
  const processes = answer.ok && (await strangersWith(app, run));
  if (!processes) return answer;
  const error = uiText('{processes} runs on: Pelm ends only what it has started or adopted.', {
    processes,
  });
  return { ...answer, ok: false, error };
}

/** What others have started from the same file, and may still need. Another application's processes are not meant. */
async function strangersWith(app: BoardApp, run: BoardRunner): Promise<string> {
  const script = `${environment(app)}
${findProcesses(app.binary)}
mark=
for pid in $pids; do marked "$pid" || echo "$name (PID $pid)"; done`;
  return outputOf(await run(script, 6)).replaceAll('\n', ', ');
}

async function start({ app, entry, run }: Subject): Promise<ControlAnswer> {
  if (entry.mode !== 'oneshot') return startService(app, run);
  const result = await runBoardAppOnce(app, run, !entry.project_path);
  const { hasEnded, rc, stdout, stderr, overrun } = result;
  const ok = hasEnded && rc === 0;
  return {
    ok,
    pid: null,
    exit_code: rc,
    stdout,
    stderr,
    run_state: ok ? 'exited' : 'unknown',
    transport_state: hasEnded ? 'connected' : transportOf(result),
    ...(!ok && { error: stderr || 'Target execution was not confirmed.' }),
    ...overrun,
  };
}

/** People see the error alone, so it also holds why the service has ended. */
async function startService(app: BoardApp, run: BoardRunner): Promise<ControlAnswer> {
  const start = await startBoardApp(app, run);
  if (start.error !== NOT_ALIVE) return start;
  const lastWords = await lastWordsOf(app, run);
  return { ...start, error: [NOT_ALIVE, lastWords].join('\n').trim() };
}

async function stopFirst({ app, run }: Subject): Promise<void> {
  const stop = await stopBoardApp(app, run);
  if (stop.error) refuse(stop.error, stop);
}

/** The copy is kept, so this can be repeated. The application stays stopped. */
async function rollBackToPrevious(subject: Subject): Promise<ControlAnswer> {
  const { app, entry, run, save } = subject;
  const previous = previousPath(app.binary);
  outputOf(await run(`[ -f ${shellSingleQuote(previous)} ] || { echo NO_PREV; exit 1; }`, 8));
  await stopFirst(subject);
  const copy = `${copyOnBoard(previous, app.binary)} && sha256sum < ${shellSingleQuote(app.binary)}`;
  const restored_sha256 = digestIn(outputOf(await run(copy, 8)));
  entry.host_sha256 = restored_sha256;
  // What an older build has deployed keeps the arguments of now.
  const { args, previous_args, systemd_unit } = entry;
  if (Array.isArray(previous_args) && !isDeepStrictEqual(args, previous_args)) {
    entry.args = previous_args;
    if (systemd_unit) outputOf(await rewriteUnit(appOf(entry), run));
  }
  await save();
  return { ok: true, restored_sha256 };
}

async function promote(subject: Subject): Promise<ControlAnswer> {
  const { app, entry, registry, run, save } = subject;
  // Systemd would start it again and again, and each deploy would fail.
  if (entry.project_path && entry.mode !== 'service') {
    refuse(
      uiText('{id} runs once and ends. Only a target with the mode "service" can be promoted.', {
        id: app.id,
      }),
    );
  }
  const [path, unit] = [promotedPath(app.id), unitName(app.id)];
  const isTaken = entriesOf(registry).some((other) => other !== entry && appOf(other).binary === path);
  if (isTaken) refuse(uiText('Another application is installed at {path}.', { path }));
  const rival = await rivalUnitOf(app, run, true);
  if (rival) refuse(uiText('{rival} on the board is not from Pelm, and would be replaced.', { rival }));
  await stopFirst(subject);
  if (app.binary !== path) {
    const [kept, keptThere] = [previousPath(app.binary), previousPath(path)];
    const steps = [
      copyOnBoard(app.binary, path),
      `chmod +x ${shellSingleQuote(path)}`,
      `{ [ ! -f ${shellSingleQuote(kept)} ] || ${copyOnBoard(kept, keptThere)}; }`,
    ];
    outputOf(await run(steps.join(' && '), 15));
  }
  // What an older build has promoted has its files in "/" by now.
  const cwd = entry.systemd_unit ? app.cwd : app.cwd || HOME_FOLDER;
  outputOf(await writeUnit({ ...app, cwd }, run));
  // With its unit file it is systemd's, whether that can start it or not.
  Object.assign(entry, { target_bin_path: path, mode: 'service', systemd_unit: unit, cwd });
  await save();

  const name = shellSingleQuote(unit);
  const enabled = await run(
    `systemctl daemon-reload && systemctl enable --now ${name} && sleep 0.3 && systemctl is-active ${name}`,
    15,
  );
  return {
    ok: enabled.rc === 0,
    target_bin_path: path,
    systemd_unit: unitFile(app.id),
    service_state: enabled.stdout,
    ...(enabled.rc !== 0 && { error: failureText(enabled) }),
  };
}
