import type { GuiPreviewMetadata } from '../../../../shared/answers/desktop';
import type { Scenario } from '../../../../shared/inspectorMessages';
import { INSPECTOR_BRIDGE_SCRIPT } from '../../bridge/script';
import { escapeHtml, scriptValue } from '../markup';
import behaviour from './panel?script';
import look from './panel.css?raw';

/** An operator's panel for a project that has no page yet. Every part of it points into the project's main source. */
export function simulatedPage(metadata: GuiPreviewMetadata, scenario: Scenario): string {
  const name = escapeHtml(metadata.project_name);
  const file = escapeHtml(metadata.mapped_source_file);
  const part = (id: string, line: number) =>
    `data-kest-id="${id}" data-kest-file="${file}" data-kest-line="${line}"`;
  const led = (colour: string) =>
    `<button type="button" data-kest-id="led-${colour}-btn" data-led="${colour}" data-on="${colour === 'green'}"><i></i>${colour.toUpperCase()}</button>`;
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Kest GUI Simulator — ${name}</title>
<style>${look}</style>
</head>
<body>
<main ${part('hmi-root', 1)}>
  <header ${part('hmi-header', 8)}>
    <div>
      <h1 data-kest-id="hmi-project-title">${name} · Simulated HMI</h1>
      <small data-kest-id="hmi-stack-chip">${escapeHtml(metadata.lang.toUpperCase())} -&gt; ${file}</small>
    </div>
    <div id="scenarioStatusPill" ${part('scenario-status-pill', 14)}><i></i><span id="scenarioStatusLabel"></span></div>
  </header>
  <section ${part('telemetry-card', 22)}>
    <h2>Sensor &amp; I/O Telemetry <small id="telemetryBusLabel">I2C1 · SoC Thermal</small></h2>
    <div class="readout" ${part('telemetry-readout', 28)}>
      <strong id="telemetryValue" data-kest-id="telemetry-value"></strong>
      <small id="telemetrySub" data-kest-id="telemetry-note"></small>
    </div>
    <small>Onboard Status LEDs</small>
    <div class="row" ${part('led-indicator-strip', 36)}>${['red', 'green', 'blue'].map(led).join('')}</div>
  </section>
  <section ${part('device-config-card', 48)}>
    <h2>Device Configuration <small>G0-G3 Fixture</small></h2>
    <label ${part('field-device-name', 54)}>Device Name
      <input id="inpDeviceName" data-kest-id="input-device-name" value="${name}">
    </label>
    <label ${part('field-sampling-ms', 60)}>Sampling Interval (ms, 50-60000)
      <input id="inpSamplingMs" data-kest-id="input-sampling-ms" type="number" value="250" min="50" max="60000">
    </label>
    <div id="validationBanner" role="alert" hidden ${part('config-validation-banner', 66)}></div>
    <div class="row" ${part('config-actions-row', 72)}>
      <button type="button" id="btnSaveConfig" data-kest-id="btn-save-config">Save &amp; Apply</button>
      <button type="button" id="btnResetSafe" data-kest-id="btn-reset-safe">Safe Reset</button>
      <button type="button" id="btnSimulateFault" data-kest-id="btn-simulate-ui-fault"
        title="Emit a runtime console.error to rehearse UI error capture">Emit Fault</button>
    </div>
  </section>
</main>
<script>
window.__KEST_DEFAULT_SOURCE_FILE__ = ${scriptValue(metadata.mapped_source_file)};
${behaviour}
window.__kestApplyScenario(${scriptValue(scenario)});
</script>
${INSPECTOR_BRIDGE_SCRIPT}
</body>
</html>`;
}
