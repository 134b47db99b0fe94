import type { UiText } from '../../../../shared/language/authoredText';
import type { InspectionBranch, ProjectKind } from '../../../../shared/projects/inspection';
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

/** What a rule makes of a folder. */
export interface Classification {
  branch: InspectionBranch;
  lang: string;
  build_system: string;
  project_kind: ProjectKind;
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
