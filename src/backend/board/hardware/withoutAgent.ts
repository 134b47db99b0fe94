import type { JsonObject } from '../../../shared/settings/records';
import { shellSingleQuote } from '../../process/quoting';
import { isSafeRemoteAbsPath, isSafeTargetIdToken } from '../../process/safeValues';
import { previousPath } from '../apps/boardFiles';
import { appOf, entriesOf, parseRegistry } from '../apps/registry';
import { type BoardApp, environment } from '../apps/running/lifecycle';
import { findProcesses, MARK_FUNCTIONS } from '../apps/running/processScripts';
import { runOnBoard } from '../link/boardShell';

/**
 * The applications of a board's registry as the agent would tell them, for a board that has none. Nothing when the
 * registry cannot be read, or the board does not answer.
 */
export async function applicationsWithoutAgent(
  host: string,
  registryText: string,
): Promise<JsonObject[] | undefined> {
  const registry = parseRegistry(registryText);
  if (!registry) return undefined;
  const entries = entriesOf(registry).filter((entry) => {
    const { id, binary } = appOf(entry);
    return isSafeTargetIdToken(id) && isSafeRemoteAbsPath(binary);
  });
  const looks = entries.map((entry) => lookAt(appOf(entry)));
  const script = [MARK_FUNCTIONS, 'all_marked=$(mark= maybe_marked)', ...looks].join('\n');
  // For an argument it may be too long.
  const { rc, stdout } = await runOnBoard(host, 'eval "$(cat)"', { timeout: 10, input: Buffer.from(script) });
  if (rc !== 0) return undefined;
  const lines = stdout.split('\n');
  return entries.map((entry, index) => managedApp(entry, lines[index]));
}

/** Shell text that prints one line on an application. `$all_marked` are the processes that carry any mark. */
function lookAt(app: BoardApp): string {
  return `${environment(app)}
pids= digest= kept=
! has_unit || pids=$(systemctl show -p MainPID --value "$unit")
alive "$pids" || { pids=; for one in $all_marked; do ! marked "$one" || pids="$pids $one"; done; }
[ -n "$pids" ] || {
${findProcesses(app.binary)}
}
[ -n "$pids" ] || [ ! -f "$pid_file" ] || { one=$(recorded_pid); ! is_recorded "$one" || pids=$one; }
[ ! -f "$binary" ] || digest=$(sha256sum < "$binary")
[ ! -f ${shellSingleQuote(previousPath(app.binary))} ] || kept=yes
echo "$pids|$digest|$kept"`;
}

function managedApp(entry: JsonObject, line = ''): JsonObject {
  const { id = null, name = null, lang = null, mode = null, systemd_unit = null } = entry;
  const [pids = '', digest = '', kept] = line.split('|');
  const [pid = null] = (pids.match(/\d+/g) ?? []).map(Number).sort((a, b) => a - b);
  return {
    ...{ id, name, lang, mode, systemd_unit },
    target_bin_path: appOf(entry).binary,
    exists_on_board: digest !== '',
    live_sha256: digest.split(' ')[0] || null,
    running: pid !== null,
    pid,
    rollback_available: kept !== '',
  };
}
