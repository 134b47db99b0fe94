// The dialog for a new session. Page query: "?lang=zh-TW", "?existing", "?plain", "?empty", "?agent=shell"
import '../../frame/gallery/language';
import { createStore, Provider } from 'jotai';
import { createRoot } from 'react-dom/client';
import type { WorktreeOverviewEntry } from '../../../shared/git/worktrees';
import type { AgentType } from '../../../shared/terminals/records';
import { PROJECTS, SESSIONS } from '../../frame/gallery/samples';
import { sessionsAtom } from '../../state/cells';
import { projectsAtom } from '../../state/projects/projects';
import { NewSessionModal } from '../NewSessionModal';

const query = new URLSearchParams(location.search);
const store = createStore();
// With "?empty" the projects atom keeps its initial value; the sessions are set either way.
if (!query.has('empty')) store.set(projectsAtom, PROJECTS);
store.set(sessionsAtom, SESSIONS);
/**
 * Both sample worktrees are built on this path: one is the folder itself, the other lies below it.
 */
const repoRoot = PROJECTS[0]?.path ?? '';

/**
 * The name is the last part of the path, so a path ending in "/.worktrees/map" gives "map". Only
 * the entry at `repoRoot` has the project's subfolder, so picking the other one brings up the
 * message about a missing subfolder. The last file change lies 4,000 seconds before the scan at 0,
 * a little over an hour.
 */
const worktree = (path: string, branch: string): WorktreeOverviewEntry => ({
  ...{ path, name: path.slice(path.lastIndexOf('/') + 1), branch, detached: false, shortHead: '' },
  ...{ isMain: path === repoRoot, existsOnDisk: true, hasProjectSubfolder: path === repoRoot },
  ...{ uncommittedCount: 3, lastFileChangeMs: -4e6, lastFileChangeSampled: false, lastGitActivityMs: 0 },
});

createRoot(document.getElementById('root') as HTMLElement).render(
  <Provider store={store}>
    <NewSessionModal
      preset={{ agentType: (query.get('agent') as AgentType) ?? 'claude' }}
      core={{
        // "?plain" makes `inspectProject` answer with a plain folder before it asks for the create
        // options.
        getWorktreeOverview: async (projectPath) => ({
          ...{ ok: true, isGitRepo: !query.has('plain'), projectPath, scannedAtMs: 0 },
          companionSessions: [],
          worktrees: [worktree(repoRoot, 'main'), worktree(`${repoRoot}/.worktrees/map`, 'feat/modbus-map')],
        }),
        // "?existing" means a repository without commits, so the dialog starts on the existing
        // side. Otherwise "free" is the one branch offered for a new worktree, as "main" is
        // checked out.
        getWorktreeCreateOptions: async () => ({
          ...{ ok: true, isGitRepo: true, hasCommits: !query.has('existing'), repoRoot },
          ...{ currentBranch: 'main', shortHead: '1234567' },
          branches: [
            { name: 'main', checkedOutIn: repoRoot },
            { name: 'free', checkedOutIn: null },
          ],
        }),
        // Creating always fails here, which `prepareFolder` turns into a `PlacementError` with
        // this text.
        createWorktree: async () => ({ ok: false, error: 'Branch "main" already exists. Use another name.' }),
        recordOperationAudit: () => {},
      }}
      hub={{ handleOpenProjectHub: () => {} }}
      sessions={{ handleCreateSession: () => undefined }}
      worktrees={{ refresh: () => {} }}
      onClose={() => {}}
    />
  </Provider>,
);
