import type { GateSpec } from '../../shared/autopilot/gates';

/** A required gate that runs a shell text. */
export function shellGate(script: string, more: Partial<GateSpec> = {}): GateSpec {
  return {
    id: 'gate',
    label: 'Tests',
    executable: 'sh',
    argv: ['-c', script],
    timeoutMs: 100_000,
    required: true,
    allowNetwork: false,
    origin: 'user_edited',
    ...more,
  };
}
