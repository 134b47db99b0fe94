/*
 * Asks the board who it is with one shell command and reads the output back into fields. The
 * command prints `KEY=value` lines and at most one kernel log line, and the keys matched in
 * `readIdentity` must stay the same as those printed. A value the board did not give reads as
 * empty, or as 0 for the epoch.
 */
import { EXPECTED_JTAG_ID, EXPECTED_SILICON_REV } from './boardAddress';

export const IDENTITY_COMMAND = [
  'export PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin',
  'echo "HOSTNAME=$(hostname)"',
  `echo "MODEL=$(cat /proc/device-tree/model 2>/dev/null | tr -d '\\000')"`,
  'echo "KERNEL=$(uname -r)"',
  'echo "EPOCH=$(date +%s)"',
  'echo "ETH2_STATE=$(cat /sys/class/net/eth2/operstate 2>/dev/null || echo unknown)"',
  'dmesg 2>/dev/null | grep -m 1 JTAGID || true',
].join('; ');

/** What the board has answered to `IDENTITY_COMMAND`. */
export function readIdentity(output: string) {
  const values = new Map<string, string>();
  let jtagLine = '';
  for (const line of output.split(/\r?\n/)) {
    // The key ends at the first `=`, so `MODEL=a=b` gives `a=b`.
    const [, key, value = ''] = /^(HOSTNAME|MODEL|KERNEL|EPOCH|ETH2_STATE)=(.*)$/.exec(line) ?? [];
    if (key) values.set(key, value.trim());
    else if (line.includes('JTAGID')) jtagLine = line.trim();
  }
  return {
    hostname: values.get('HOSTNAME') ?? '',
    model: values.get('MODEL') ?? '',
    kernel: values.get('KERNEL') ?? '',
    eth2_state: values.get('ETH2_STATE') ?? '',
    jtag_line: jtagLine,
    silicon_gp_sr1_verified:
      jtagLine.toLowerCase().includes(EXPECTED_JTAG_ID) || jtagLine.includes(EXPECTED_SILICON_REV),
    epoch: Number.parseInt(values.get('EPOCH') ?? '', 10) || 0,
  };
}
