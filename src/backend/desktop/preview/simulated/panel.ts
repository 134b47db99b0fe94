// Runs in the simulated page.
import { SCENARIOS, type Scenario } from '../../../../shared/inspectorMessages';

const SHOWN: Record<Scenario, { status: string; reading: string; note?: string; lit: string[] }> = {
  normal: { status: 'NORMAL · 44.2 °C', reading: '44.2 °C', lit: ['green'] },
  alarm: {
    status: 'HIGH-TEMP ALARM · 89.6 °C',
    reading: '89.6 °C',
    note: 'THRESHOLD > 80.0 °C',
    lit: ['red'],
  },
  offline: {
    status: 'DISCONNECTED · RETRYING',
    reading: '--.- °C',
    note: 'Timeout on /api/telemetry',
    lit: [],
  },
  invalid: {
    status: 'INVALID CONFIG',
    reading: 'ERR',
    note: 'Sampling interval out of bounds',
    lit: ['red', 'blue'],
  },
};
const USUAL_INTERVAL = '250';

const leds = document.querySelectorAll<HTMLElement>('[data-led]');
const interval = part<HTMLInputElement>('inpSamplingMs');

window.__kestApplyScenario = apply;
for (const led of leds) {
  led.onclick = () => led.setAttribute('data-on', String(led.dataset.on !== 'true'));
}
part('btnSaveConfig').onclick = save;
part('btnResetSafe').onclick = () => {
  interval.value = USUAL_INTERVAL;
  apply('normal');
};
part('btnSimulateFault').onclick = () =>
  console.error('SimulatedUIError: Unhandled null calibration coefficient in telemetry renderer');

function apply(name: string): void {
  const scenario = SCENARIOS.find((known) => known === name) ?? 'normal';
  const { status, reading, note, lit } = SHOWN[scenario];
  if (scenario === 'invalid') interval.value = '-10';
  if (scenario === 'normal' && interval.valueAsNumber < 50) interval.value = USUAL_INTERVAL;
  showBanner(scenario === 'invalid' ? outOfRange() : '');
  part('scenarioStatusPill').className = scenario;
  part('scenarioStatusLabel').textContent = status;
  part('telemetryValue').textContent = reading;
  part('telemetrySub').textContent = note ?? `Poll OK · ${interval.value || USUAL_INTERVAL} ms`;
  for (const led of leds) led.dataset.on = String(lit.includes(led.dataset.led ?? ''));
}

function save(): void {
  const ms = Number.parseInt(interval.value, 10);
  if (part<HTMLInputElement>('inpDeviceName').value.trim() === '') {
    showBanner('Validation error: Device Name cannot be empty.');
    console.error('DeviceConfigError: Device Name cannot be empty');
  } else if (ms >= 50 && ms <= 60_000) {
    showBanner('');
    part('telemetrySub').textContent = `Saved · ${ms} ms`;
  } else {
    showBanner(outOfRange());
    console.error(`RangeError: sampling_ms=${interval.value} out of [50, 60000] range`);
  }
}

function outOfRange(): string {
  return `Validation error: sampling_ms (${interval.value}) must be between 50 and 60000 ms.`;
}

function showBanner(text: string): void {
  Object.assign(part('validationBanner'), { textContent: text, hidden: text === '' });
}

function part<Part extends HTMLElement>(id: string): Part {
  const element = document.querySelector<Part>(`#${id}`);
  if (!element) throw new Error(`The panel has no ${id}`);
  return element;
}
