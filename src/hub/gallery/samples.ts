/*
 * Builds canned answers for two addresses, in the shape that the page expects from the service.
 * sampleAnswers picks a project list by amount and joins it to PAYLOAD, which holds the rest of
 * the projects answer. The list entries come from project(), which lays the given facts over
 * common defaults, with run() and mismatch() supplying reports and compatibility. The constants
 * stand below sampleAnswers, so it can be called only once the module has loaded.
 */
import type { ProjectsPayload } from '../../shared/answers/projects';
import { REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import type { BoardCompatibility, EnrichedProject, RunRecordSummary } from '../../shared/projects/records';

/** What the service would answer a page that opens, by address. */
export function sampleAnswers(amount: 'none' | 'some' | 'many'): Record<string, unknown> {
  // Three copies of the eight projects make 24, and they would share ids. The index replaces each
  // id, '0' to '23', because the page finds a project by its id and would otherwise stop at the
  // first copy.
  const projects = {
    none: [],
    some: PROJECTS,
    many: [...PROJECTS, ...PROJECTS, ...PROJECTS].map((project, index) => ({
      ...project,
      id: String(index),
    })),
  }[amount];
  return {
    '/api/projects': { ok: true, ...PAYLOAD, projects },
    '/api/setup/live-connection': {
      ok: true,
      ethernet_ssh: { connected: true, model: 'phyBOARD-AM64x' },
      usb: { x20_cp2105_uart_connected: true, x21_xds110_jtag_connected: true },
      project_compatibilities: {},
    },
  };
}

/**
 * One object shared by the projects that bring no compatibility of their own, so it must not be
 * changed in place.
 */
const COMPATIBLE: BoardCompatibility = { status: 'compatible', badge_text: '✓ Compatible', detail: '' };

/**
 * For example, 'Missing Peripherals (pwm, adc_iio)' becomes the badge '▲ Missing Peripherals (pwm,
 * adc_iio)'.
 */
const mismatch = (text: string): BoardCompatibility => ({
  status: 'mismatch',
  badge_text: `▲ ${text}`,
  detail: '',
});

/**
 * The name doubles as the id, so names must differ within PROJECTS. The stacks follow the
 * language: lang 'cpp' gives ['cpp'], and no lang gives ['rust'].
 */
function project(name: string, description: string, facts: Partial<EnrichedProject> = {}): EnrichedProject {
  // The facts are spread last and so win over any default, as with the path of the RS-485 project,
  // which lies one folder deeper than its name alone would give.
  return {
    id: name,
    name,
    description,
    path: `/home/mira/code/${name}`,
    project_type: 'arm-embedded-app',
    lang: 'rust',
    target_profile: 'phytec.phyboard-am64x-alpha.linux',
    exists: true,
    available_stacks: [facts.lang ?? 'rust'],
    skill_ready: true,
    skill_update_available: false,
    agents_md_ready: true,
    doc_manifest: null,
    artifact: { ready: true },
    targets: [],
    deployment_settings: {},
    protected: false,
    compatibility: COMPATIBLE,
    run_report: null,
    ...facts,
  };
}

/**
 * The verdict goes unchanged into both the field and the table row, so 'FAIL' keeps its capitals
 * in both.
 */
const run = (verdict: string): RunRecordSummary => ({
  rel_path: '',
  title: 'CAN gateway on the bench',
  summary: 'All frames of both buses have arrived.',
  verdict,
  date: '2026-11-28 14:05',
  rows: [{ field: 'Result: pass, fail, unknown', value: verdict }],
});

/**
 * Filled while the module loads: COMPATIBLE, mismatch and run are constants and must stay above
 * it, or reading them would throw.
 */
const PROJECTS: EnrichedProject[] = [
  project('am64x-can-gateway', 'Reads CAN frames on can0 and can1 and publishes them over MQTT.', {
    run_report: run('pass'),
  }),
  project('hmi-panel-line3', 'Touch panel for production line 3, with recipes and alarm history.', {
    lang: 'cpp',
    target_profile: 'ipc.trellan-hmi.linux',
    compatibility: mismatch('Profile Mismatch (trellan.hmi-panel.linux)'),
  }),
  project(
    'rs485-bridge-firmware-migration-2026',
    'Moves the RS-485 bridge from the old controller to the AM6442 and keeps its register map.',
    {
      lang: 'c',
      path: '/home/mira/code/plant-north/rs485-bridge-firmware-migration-2026',
      run_report: run('FAIL'),
    },
  ),
  project('thermal-watchdog', 'Throttles the industrial PC before the case gets hotter than 70 °C.', {
    lang: 'go',
    project_type: 'backend-service',
    run_report: run('pass'),
  }),
  project('dts-expansion-x27', 'Pins of the X27 expansion connector: two UARTs, one SPI, four outputs.', {
    lang: 'dts-overlay',
    project_type: 'bsp-driver-dts',
    compatibility: mismatch('Missing Peripherals (pwm, adc_iio)'),
  }),
  project('brenvik-demo', 'Sample project: blinks the user LEDs and reads buttons S7 and S8.', {
    builtin: true,
    run_report: run('pass'),
  }),
  project('modbus-tcp-proxy', 'Lets older controllers speak Modbus TCP without new firmware.', {
    lang: 'go',
    project_type: 'backend-service',
  }),
  project('line-vision-counter', 'Counts parts on the belt from the camera stream.', {
    lang: 'python-api',
    project_type: 'backend-service',
  }),
];

/**
 * The type leaves out the projects, so that sampleAnswers has to add them for each amount.
 */
const PAYLOAD: Omit<ProjectsPayload, 'projects'> = {
  host_platform: 'linux',
  connected_board: {},
  default_projects_dir: '/home/mira/code',
  settings: {
    default_projects_dir: '/home/mira/code',
    default_lang: 'rust',
    target_host: 'am64x.local',
    ssh_user: 'root',
    ide_command: 'agy',
    auto_sync_skill: true,
    download_server_url: '',
  },
  catalog: {
    server_url: 'https://resources.example.com/api/v1/catalog',
    last_checked: '2026-11-28 14:05:12',
    hardware_profiles: [
      {
        id: REFERENCE_BOARD_PROFILE,
        name: 'PHYTEC phyBOARD-AM64x ALPHA',
        installed: true,
        stack_catalog: { groups: { 'arm-embedded-app': { cli: ['rust', 'go', 'c', 'cpp'] } }, pending: [] },
      },
    ],
    documentation_library: [],
    skills_and_tools: [{ id: 'skill.board', latest_version: '1.2.0', installed: true }],
    modules: {},
  },
};
