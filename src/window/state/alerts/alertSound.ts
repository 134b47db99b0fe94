/*
 * Plays one short tone through the Web Audio API, building new nodes for each alert on one audio
 * context that is created at first need and then shared.
 */
import type { PtyStatus } from '../../../shared/terminals/records';

let context: AudioContext | undefined;

/** A short falling tone when a terminal or agent has failed; every other status is silent. */
export function playStatusAlertSound(status: PtyStatus): void {
  if (status !== 'exited' && status !== 'agent_exited') return;
  const audio = getAudioContext();
  if (!audio) return;
  const start = audio.currentTime;
  const tone = audio.createOscillator();
  const volume = audio.createGain();
  tone.type = 'triangle';
  tone.frequency.setValueAtTime(440, start);
  tone.frequency.setValueAtTime(329.63, start + 0.12);
  volume.gain.setValueAtTime(0.12, start);
  // An exponential ramp cannot reach zero, so it ends at a barely audible value, and the tone
  // stops just after it.
  volume.gain.exponentialRampToValueAtTime(0.001, start + 0.32);
  tone.connect(volume).connect(audio.destination);
  tone.start(start);
  tone.stop(start + 0.33);
}

function getAudioContext(): AudioContext | undefined {
  if (typeof AudioContext === 'undefined') return undefined;
  context ??= new AudioContext();
  // Browsers may hold a context suspended until the user has acted; a refusal is ignored.
  if (context.state === 'suspended') context.resume().catch(() => {});
  return context;
}
