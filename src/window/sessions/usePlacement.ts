import { useEffect, useState } from 'react';
import {
  firstChoice,
  inspectProject,
  type PlacementCore,
  type SessionPlacement,
  type WorktreeChoice,
} from './placement';

/** Looks into the project's folder each time it changes, and keeps what the user chose for it. */
export function usePlacement(core: PlacementCore, projectPath: string) {
  const [placement, setPlacement] = useState<SessionPlacement>();
  const [choice, setChoice] = useState<WorktreeChoice>(() => firstChoice(undefined, projectPath));
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    let isCurrent = true;
    setPlacement(undefined);
    setError(null);
    if (!projectPath) return;
    void inspectProject(core, projectPath).then((found) => {
      if (!isCurrent) return;
      setPlacement(found);
      setChoice(firstChoice(found, projectPath));
    });
    return () => {
      isCurrent = false;
    };
  }, [core, projectPath]);

  return {
    placement,
    choice,
    /** Why the last launch failed. */
    error,
    setError,
    change(part: Partial<WorktreeChoice>) {
      setChoice((current) => ({ ...current, ...part }));
      setError(null);
    },
    /** Shows what is true now; everything else that was chosen stays. */
    correct(now: { placement: SessionPlacement; selectedWorktreePath: string }) {
      setPlacement(now.placement);
      setChoice((current) => ({ ...current, selectedWorktreePath: now.selectedWorktreePath }));
    },
  };
}
