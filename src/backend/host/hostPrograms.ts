import { resolveRealPath } from '../paths/realPath';
import { detachedPrograms } from './detachedProcesses';
import { endProjectProgram } from './projectPrograms';
import type { CrashFinder } from './runner/failures';
import { HostRunner } from './runner/hostRunner';
import type { LiveInspector } from './runner/liveInspector';
import { BoardRoad } from './targets/boardRoad';
import { HostRoad } from './targets/hostRoad';
import type { ProjectSources } from './targets/projectContext';
import { ProjectTargets } from './targets/projectTargets';

export type HostPrograms = ReturnType<typeof createHostPrograms>;

interface Neighbours extends ProjectSources {
  inspector: LiveInspector & { stopSessions(root: string): Promise<void> };
  findCrash: CrashFinder;
}

/** All that runs on this computer for the user's projects, and the ways to end it. */
export function createHostPrograms({ inspector, findCrash, ...sources }: Neighbours) {
  const runner = new HostRunner(inspector, findCrash);
  const roads = { host: new HostRoad(runner), board: new BoardRoad() };
  return {
    runner,
    targets: new ProjectTargets(sources, roads),
    /** Nothing of this project runs here afterwards. */
    endProject: async (folder: string) => {
      const root = resolveRealPath(folder);
      await Promise.all([
        runner.stopProject(root),
        inspector.stopSessions(root),
        roads.board.cancelBuilds(root),
        endProjectProgram(root),
      ]);
    },
    stopBoardBuilds: () => roads.board.cancelBuilds(),
    /** All side by side: one after the other, their times to say goodbye would outlast the core's patience. */
    stop: async () => {
      await Promise.allSettled([runner.shutdown(), roads.board.cancelBuilds(), detachedPrograms.stop()]);
    },
    resume: () => {
      detachedPrograms.resume();
      runner.resume();
    },
  };
}
