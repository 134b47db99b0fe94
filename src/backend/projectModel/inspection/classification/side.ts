import { DESKTOP_PROFILE_ID, REFERENCE_BOARD_PROFILE } from '../../../../shared/projects/defaults';
import type { ExecMode } from '../../../../shared/projects/records';
import { type CrossTarget, crossTarget, programSuffix } from '../../rules/crossTargets';
import { BOARD_EXEC_MODES, DESKTOP_EXEC_MODES } from '../../rules/execModes';
import { _is_desktop_target, DESKTOP_ABIS } from '../../rules/projectTypes';
import type { Audit } from '../audit';
import type { Survey } from '../survey';
import type { StackSigns } from './stackSigns';

/** What the user asked for. Each may be empty. */
export interface Wishes {
  target_profile: string;
  abi: string;
  exec_mode: string;
  project_type: string;
}

/** Where the project runs, on this computer or a board, and how programs are built for it. */
export interface Side extends CrossTarget {
  desktop: boolean;
  profile: string;
  abi: string;
  /** The mode that a rule takes when its stack does not say better. */
  mode: ExecMode;
  modeIsWished: boolean;
  /** What the name of a program ends in there. */
  suffix: string;
}

export function decideSide(survey: Survey, signs: StackSigns, wishes: Wishes): Side {
  const desktop = runsOnDesktop(survey, signs, wishes);
  const abi = desktop ? desktopAbi(wishes) : boardAbi(wishes, survey.audit);
  const modes = desktop ? DESKTOP_EXEC_MODES : BOARD_EXEC_MODES;
  const wished = [...modes].find((mode) => mode === wishes.exec_mode);
  const wantsBoard = wishes.target_profile !== DESKTOP_PROFILE_ID;
  return {
    desktop,
    profile: desktop ? DESKTOP_PROFILE_ID : wantsBoard ? wishes.target_profile : REFERENCE_BOARD_PROFILE,
    abi,
    mode: wished ?? (!desktop && survey.audit.endlessLoop ? 'service' : 'oneshot'),
    modeIsWished: wished !== undefined,
    suffix: programSuffix(abi, survey.system),
    ...crossTarget(abi),
  };
}

function runsOnDesktop({ audit, deviceTrees }: Survey, signs: StackSigns, wishes: Wishes): boolean {
  const { project_type: type, target_profile: profile, abi } = wishes;
  const forBoard =
    deviceTrees.length > 0 ||
    signs.kernelModule ||
    type === 'bsp-driver-dts' ||
    type === 'arm-embedded-app' ||
    (type === 'backend-service' && profile !== DESKTOP_PROFILE_ID);
  if (forBoard) return false;
  return (
    _is_desktop_target(profile, '', abi) ||
    signs.tauri ||
    signs.electron ||
    ((signs.node || signs.python) && !touchesBoardHardware(audit)) ||
    type === 'desktop-app'
  );
}

/** Unlike serial lines and displays, which every computer has. */
const BOARD_HW_PERIPHERALS = ['buttons', 'can', 'gpio', 'i2c', 'leds', 'remoteproc', 'spi', 'watchdog'];

const touchesBoardHardware = ({ peripherals }: Audit) =>
  BOARD_HW_PERIPHERALS.some((name) => peripherals.has(name));

const desktopAbi = ({ abi }: Wishes) => (DESKTOP_ABIS.has(abi) ? abi : 'host-native');

function boardAbi({ abi }: Wishes, { dynamicLibraries }: Audit): string {
  if (abi === 'musl' || abi === 'gnu.2.30') return abi;
  return dynamicLibraries ? 'gnu.2.30' : 'musl';
}
