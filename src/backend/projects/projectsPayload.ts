import { setTimeout as wait } from 'node:timers/promises';
import { sha256Text } from '../../node/digest';
import type { ConnectedBoardSummary, SummarizeBoard } from '../../shared/projects/board';
import type { StudioProject } from '../../shared/projects/records';
import type { Catalogs } from '../catalog/catalogs';
import { backendState } from '../context';
import { formatNowHms } from '../localTime';
import { isDesktopProject } from '../projectModel/rules/projectFacts';
import { _offline_board_summary, type BoardWatch, summarizeBoard } from './boardSummary';
import { catalogPayload } from './catalogPayload';
import { _evaluate_board_compatibility, type BoardCompatibility } from './compatibility';
import { enrichProject } from './enrichedProject';
import { load_studio_state, StoreUnreadableError } from './projectStore';
import { profile_stack_catalog } from './stackChoices';
import { _default_studio_state, type StudioState } from './studioState';

/** A browser has few connections to one service, so that none is held for long. */
const HOLD_MS = 20_000;
const LOOK_AGAIN_MS = 2500;

/** Answers what every window shows: the stored projects, joined with what disk, board and catalogs say now. */
export class ProjectsPayload {
  constructor(
    private readonly catalogs: Catalogs,
    private readonly board: BoardWatch,
  ) {}

  async get_enriched_projects_payload(givenBoard?: ConnectedBoardSummary) {
    return this.withCatalog(await this.lookAtProjects(givenBoard));
  }

  /**
   * The same for a window that stays up to date: it is answered once the projects or the board differ from the state
   * that it knows, and after a while in any case.
   */
  async nextPayload(known: string, isAwaited: () => boolean) {
    const giveUp = Date.now() + HOLD_MS;
    for (;;) {
      const look = await this.lookAtProjects();
      const state = sha256Text(JSON.stringify([look.projects, look.unreadable, this.board.state()]));
      const isNews = state !== known || Date.now() >= giveUp || !isAwaited();
      if (isNews) return { ...(await this.withCatalog(look)), state };
      await wait(LOOK_AGAIN_MS, undefined, { ref: false });
    }
  }

  private async lookAtProjects(givenBoard?: ConnectedBoardSummary) {
    const { state, unreadable } = await readableState();
    const board = givenBoard ?? this.connectedBoard();
    const profiles = this.catalogs.hardwareProfiles();
    const stackCatalogs = new Map(profiles.map((profile) => [profile.id, profile_stack_catalog(profile)]));
    const context = {
      stackGroups: new Map([...stackCatalogs].map(([id, { groups }]) => [id, groups])),
      latestSkillVersion: this.catalogs.builtin.skills_and_tools[0]?.latest_version,
    };
    const projects = await Promise.all(
      state.projects.map(async (project) => ({
        ...(await enrichProject(project, context)),
        compatibility: this.compatibility(project, board),
      })),
    );
    return { state, unreadable, board, stackCatalogs, projects };
  }

  private async withCatalog({ state, unreadable, board, stackCatalogs, projects }: ProjectsLook) {
    return {
      ok: true,
      host_platform: process.platform,
      projects,
      connected_board: board,
      settings: state.settings,
      default_projects_dir: state.settings.default_projects_dir || backendState.DEFAULT_PROJECTS_DIR,
      catalog: await catalogPayload(this.catalogs, stackCatalogs, state),
      ...(unreadable && { store_unreadable: true, store_path: backendState.STUDIO_STATE_FILE }),
    };
  }

  /** The board's live state, which windows of board work ask for all the time. */
  async get_live_connection_payload() {
    const { connection, usb } = this.board.state();
    const board = this.connectedBoard(connection, usb);
    const { state } = await readableState();
    return {
      ok: true,
      timestamp: formatNowHms(),
      step1_ready: connection.connected && connection.silicon_gp_sr1_verified === true,
      ethernet_ssh: connection,
      usb,
      connected_board: board,
      project_compatibilities: Object.fromEntries(
        state.projects.map((project) => [project.id, this.compatibility(project, board)]),
      ),
    };
  }

  /** A program of this computer needs no board: an answer about it does not look for one. */
  _board_summary_for_entry(project: StudioProject): ConnectedBoardSummary | undefined {
    return isDesktopProject(project) ? this.offlineBoard() : undefined;
  }

  offlineBoard(): ConnectedBoardSummary {
    return _offline_board_summary(this.catalogs.profilePeripherals());
  }

  connectedBoard(...found: Parameters<SummarizeBoard>): ConnectedBoardSummary {
    return (backendState.getConnectedBoardSummaryOverride ?? this._get_connected_board_summary)(...found);
  }

  readonly _get_connected_board_summary: SummarizeBoard = (connection, usb) => {
    const last = this.board.state();
    const state = { connection: connection ?? last.connection, usb: usb ?? last.usb };
    return summarizeBoard(state, this.catalogs.profilePeripherals());
  };

  compatibility(project: StudioProject, board: ConnectedBoardSummary): BoardCompatibility {
    return _evaluate_board_compatibility(project, board, this.catalogs);
  }
}

type ProjectsLook = Awaited<ReturnType<ProjectsPayload['lookAtProjects']>>;

/** Windows must go on working beside a broken store, and must not take its projects for deleted. */
async function readableState(): Promise<{ state: StudioState; unreadable: boolean }> {
  try {
    return { state: await load_studio_state(), unreadable: false };
  } catch (error) {
    if (!(error instanceof StoreUnreadableError)) throw error;
    return { state: _default_studio_state(), unreadable: true };
  }
}
