import { atom } from 'jotai';
import { selectAtom } from 'jotai/utils';
import { isSameJson } from '../../shared/jsonValues';
import { personaAtom } from '../frame/cells';
import { dockLayoutAtom, dockStateAtom } from '../frame/docks/dockCells';
import { getDesktopInspectKind } from '../frame/docks/dockTabs';
import { targetFolder } from '../quickActions/folders';
import { normalizeDesktopDraftProjectKey } from '../state/projects/polls';
import { activeProjectAtom, activeTargetAtom } from '../state/projects/projects';
import { defaultCwdAtom } from '../state/workspace/boot';

/** Whether a zone is on screen. */
export const isZoneShownAtoms = {
  bottom: atom((get) => get(dockStateAtom).isOnScreen && get(dockLayoutAtom).showBottomDockPane),
  right: atom((get) => get(dockStateAtom).isOnScreen && get(dockLayoutAtom).showRightDockPane),
};

/** The project and target that the docks work on. */
export interface DockProject {
  /** Under which everything of this project and target is kept. */
  key: string;
  projectId: string | undefined;
  projectName: string;
  projectPath: string;
  projectLang: string;
  targetId: string | undefined;
  /** The target's own folder. */
  workDir: string;
}

const currentProjectAtom = atom((get): DockProject => {
  const project = get(activeProjectAtom);
  const target = get(activeTargetAtom);
  const projectPath = project?.path || get(defaultCwdAtom) || '/';
  const usualLang = get(personaAtom) === 'kest-arm' ? 'rust' : 'ts-react-web';
  return {
    key: normalizeDesktopDraftProjectKey(projectPath, target?.id),
    projectId: project?.id,
    projectName: project?.name || 'brenvik',
    projectPath,
    projectLang: target?.lang || project?.lang || usualLang,
    targetId: target?.id,
    workDir: targetFolder(projectPath, target),
  };
});

/** The same record for as long as it says the same. */
export const dockProjectAtom = selectAtom(currentProjectAtom, (project) => project, isSameJson);

export const inspectKindAtom = atom((get) =>
  getDesktopInspectKind(get(activeTargetAtom) ?? get(activeProjectAtom)),
);
