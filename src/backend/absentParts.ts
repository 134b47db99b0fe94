import type { BoardProbes } from './projects/boardSummary';
import type { Resources } from './projects/downloads/resources';
import type { BoardDeploy, Catalogs, ProjectModel } from './projects/neighbours';

// These parts are being built. Until they are here, the service knows no catalogs, proposes nothing and finds no
// board; whatever would have to change a project says so.

const notYet = async (): Promise<never> => {
  throw new Error('This version cannot work on project folders yet.');
};

export const absentCatalogs: Catalogs = {
  hardwareProfiles: () => [],
  profilePeripherals: () => [],
  documents: async () => [],
  selectedDocuments: async () => [],
  skills: () => [],
  builtin: { server_url: '', hardware_profiles: [], skills_and_tools: [], templates: [] },
  modules: {},
};

export const absentInjection: Pick<ProjectModel, 'inject' | 'scaffoldTarget'> = {
  inject: notYet,
  scaffoldTarget: notYet,
};

export const absentResources: Resources = {
  serverOf: () => '',
  fetchCatalog: notYet,
  fetchBundle: notYet,
  saveCatalog: notYet,
  savedCatalog: () => undefined,
  saveSkill: notYet,
  saveDocument: notYet,
  installLocally: notYet,
  isSafeCatalogId: () => false,
  isSafeDocumentPath: () => false,
};

export const absentPrograms = {
  stop: async () => {},
  resume: () => {},
  deploy: notYet,
  diagnose: notYet,
};

export const absentSetupStatus = notYet;

export const absentDebug = {
  readContext: notYet,
  writeFailure: notYet,
  clean: notYet,
  startLogged: notYet,
  appLogTail: notYet,
  exitSignal: () => undefined,
};

export const absentBoard: BoardProbes & BoardDeploy = {
  deploy: notYet,
  discover: async () => ({ connected: false, ssh_target: null, error: 'The board link is not there yet.' }),
  probeUsb: async () => ({
    x21_xds110_jtag_connected: false,
    x21_serial_number: null,
    x20_cp2105_uart_connected: false,
    usb_gigabit_lan_adapter: false,
    serial_ports: [],
    notes: [],
  }),
};
