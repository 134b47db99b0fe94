/*
 * Decides whether a project fits a board through a chain of checks that returns at the first one
 * that settles the matter. Desktop projects pass before the board is looked at; then come an
 * absent board, a missing display, a different profile and missing peripherals. The order decides
 * which mismatch the user reads when several apply at once.
 */
import { type UiText, uiText } from '../../shared/language/authoredText';
import type { ConnectedBoardSummary } from '../../shared/projects/board';
import { REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import type { StudioProject } from '../../shared/projects/records';
import type { Catalogs } from '../catalog/catalogs';
import { isDesktopProject } from '../projectModel/rules/projectFacts';

export interface BoardCompatibility {
  status: 'compatible' | 'offline' | 'mismatch';
  badge_text: UiText;
  detail: UiText;
}

/** Whether a project can run on the board that is connected. */
export function _evaluate_board_compatibility(
  project: StudioProject,
  board: Partial<ConnectedBoardSummary> | undefined,
  { profilePeripherals }: Pick<Catalogs, 'profilePeripherals'>,
): BoardCompatibility {
  // A project with no target profile, or an empty one, counts as made for the reference profile,
  // and the desktop check gets a copy with that value filled in.
  const required = project.target_profile || REFERENCE_BOARD_PROFILE;
  if (isDesktopProject({ ...project, target_profile: required })) {
    return {
      status: 'compatible',
      badge_text: uiText('✓ Desktop OS Ready (macOS / Win11)'),
      detail: uiText(
        'This project runs on the desktop OS (macOS / Windows 11 / Host) and does not require an embedded ARM Linux board.',
      ),
    };
  }
  if (!board?.connected) {
    return {
      status: 'offline',
      badge_text: uiText('○ Offline · Local Build Ready'),
      detail: uiText('Profile: {p0} · Board profile compatibility will be checked when a board connects', {
        p0: required,
      }),
    };
  }
  // The summary of a script may say little more than that a board is there.
  const { model = '', headless = true, profile_id = REFERENCE_BOARD_PROFILE } = board;
  // Needs its own statement because the default depends on profile_id from the one before. It
  // applies only when the summary leaves the list out; an empty list stays empty.
  const { peripherals = profilePeripherals(profile_id) } = board;
  const needsDisplay = project.requires_display === true || project.template === 'local-hmi-preview';
  if (needsDisplay && headless) {
    return {
      status: 'mismatch',
      badge_text: uiText('▲ Display Mismatch (Headless)'),
      detail: uiText(
        'TI AM6442 has no GPU/DSS display output. Use remote Web UI or an HMI board profile with LVDS/HDMI.',
      ),
    };
  }
  if (required !== profile_id) {
    return {
      status: 'mismatch',
      badge_text: uiText('▲ Profile Mismatch ({p0})', { p0: required }),
      detail: uiText('Connected board: {p0} ({p1}). Check pin and peripheral definitions.', {
        p0: profile_id,
        p1: model,
      }),
    };
  }
  // Both profiles are equal by now, so only interfaces are left to compare. For a project that
  // lists gpio and can0 and a board that lists just gpio, needed becomes gpio and can, and missing
  // becomes can.
  const needed = (project.peripherals ?? profilePeripherals(required)).map((name) =>
    name === 'can0' ? 'can' : name,
  );
  const missing = needed.filter((name) => !peripherals.includes(name));
  if (missing.length > 0) {
    return {
      status: 'mismatch',
      badge_text: uiText('▲ Missing Peripherals ({p0})', { p0: missing.join(', ') }),
      detail: '當前連接板卡之 Board Profile 未包含所需公共介面。',
    };
  }
  return {
    status: 'compatible',
    badge_text: uiText('✓ Compatible'),
    detail: uiText('Verified {p0} board profile: all {p1} required interfaces match.', {
      p0: model,
      p1: needed.length,
    }),
  };
}
