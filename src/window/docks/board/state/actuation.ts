/*
 * Sends LED and button actions to the board over one route. The exported functions only put
 * together the request and its two messages; actuate sends it, announces the outcome and then has
 * the twin read again.
 */
import type { Led } from '../../../../shared/answers/liveBoard';
import { say } from '../../../../shared/language';
import type { JsonObject } from '../../../../shared/settings/records';
import type { Board } from './board';

export function toggleLed(board: Board, { name, active }: Led): Promise<void> {
  // The new value is the opposite of the state last reported, so an active LED gets 0 and any
  // other gets 255.
  const brightness = active ? 0 : 255;
  return actuate(
    board,
    { action: 'set_led', led: name, brightness },
    say('✓ LED {p0} → {p1}', { p0: name, p1: active ? 'OFF (0)' : `ON (${brightness})` }),
    (p0) => say('LED actuation failed: {p0}', { p0 }),
  );
}

export function restoreSafeState(board: Board): Promise<void> {
  return actuate(
    board,
    { action: 'safe_state' },
    say('✓ Restored onboard LEDs to safe default (0 0 0 255 255)'),
    (p0) => say('Safe-state restore failed: {p0}', { p0 }),
  );
}

export function simulateButton(board: Board, button: 'S7' | 'S8'): Promise<void> {
  return actuate(
    board,
    { action: 'simulate_button', button },
    say('✓ Injected {p0} button press & release event', { p0: button }),
    (p0) => say('Button simulation failed: {p0}', { p0 }),
  );
}

async function actuate(
  board: Board,
  values: JsonObject,
  success: string,
  failure: (error: string) => string,
) {
  const answer = await board.window.backend.ask('POST /api/board/actuate', values);
  const announce = board.announcer('output');
  if (answer.ok) announce(success);
  else announce(failure(answer.error || say('unknown error')), 'err');
  // A refused action still rereads the twin, so the screen returns to what the board reports. When
  // no answer came, the reread is skipped.
  if (!answer.unanswered) await board.twin.now();
}
