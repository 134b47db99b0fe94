import type { UiText } from '../../../../shared/language/authoredText';
import { LOCAL_DESKTOP, programPath, servicePath } from '../../manifest/installPaths';
import type { TargetRecord } from '../../manifest/targetRecord';
import type { Survey } from '../survey';
import type { Side, Wishes } from './side';
import type { StackSigns } from './stackSigns';

/** What the rules decide by. */
export interface Findings extends Survey {
  signs: StackSigns;
  side: Side;
  wishes: Wishes;
}

/** The code of each rule. */
export type InspectionBranch =
  | '2A_RUST_TAURI'
  | '2A_RUST_LIBRARY'
  | '2A_RUST_GUI_DESKTOP'
  | '2A_RUST_MULTI_BIN'
  | '2A_RUST_SINGLE_BIN'
  | '2B_GO_DESKTOP'
  | '2B_GO_CGO'
  | '2B_GO_CMD'
  | '2B_GO_ROOT'
  | '2C_C_CMAKE'
  | '2C_C_MAKEFILE'
  | '2C_C_RAW'
  | '2D_CUSTOM'
  | '2E_TS_REACT_ELECTRON'
  | '2E_TS_REACT_WEB'
  | '2E_TS_NODE_CLI'
  | '2E_BACKEND_NODE_API'
  | '2F_PYTHON_DESKTOP'
  | '2F_BACKEND_PYTHON_API'
  | '2G_BSP_DTS_OVERLAY'
  | '2G_BSP_KERNEL_MODULE';

/** What a rule makes of a folder. */
export interface Classification {
  branch: InspectionBranch;
  lang: string;
  build_system: string;
  project_kind: 'executable' | 'multi-binary' | 'library' | 'dts-overlay' | 'kernel-module';
  targets: TargetRecord[];
  /** What the project calls itself. */
  name?: string;
  /** Words for what projects of this kind work with. */
  peripherals?: string[];
  warnings?: UiText[];
  /** The targets only stand for programs that may lie in sub-folders. */
  isPlaceholder?: boolean;
  /** Sources that the targets are made of although no build file of the project's own folder speaks of them. */
  looseSources?: string[];
  hardcodesCompiler?: boolean;
}

/** The members that the side decides: the ABI, the run mode and where the program is installed. */
export function placed({ abi, mode, desktop }: Side, name: string) {
  const boardPath = mode === 'service' ? servicePath(name) : programPath(name);
  return { abi, mode, target_bin_path: desktop ? LOCAL_DESKTOP : boardPath };
}

/** The same for programs that are no services by themselves, whatever mode they get. */
export function placedPlainly(side: Side, name: string) {
  return { ...placed(side, name), target_bin_path: side.desktop ? LOCAL_DESKTOP : programPath(name) };
}
