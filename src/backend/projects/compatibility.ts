import { type UiText, uiMessage } from '../../shared/language/authoredText';
import { REFERENCE_BOARD_PROFILE } from '../../shared/projects/defaults';
import type { StudioProject } from '../../shared/projects/records';
import type { ConnectedBoardSummary } from './boardSummary';

export interface BoardCompatibility {
  status: 'compatible' | 'offline' | 'mismatch';
  badge_text: UiText;
  detail: UiText;
}

export interface CompatibilityRules {
  isDesktopTarget(project: StudioProject): boolean;
  profilePeripherals(profileId: string): readonly string[];
}

/** Whether a project can run on the board that is connected. */
export function _evaluate_board_compatibility(
  project: StudioProject,
  board: ConnectedBoardSummary | undefined,
  { isDesktopTarget, profilePeripherals }: CompatibilityRules,
): BoardCompatibility {
  const required = project.target_profile || REFERENCE_BOARD_PROFILE;
  if (isDesktopTarget({ ...project, target_profile: required })) {
    return {
      status: 'compatible',
      badge_text: uiMessage('ui.0091cab34bd2'),
      detail: uiMessage('ui.29782ffdae3e'),
    };
  }
  if (!board?.connected) {
    return {
      status: 'offline',
      badge_text: uiMessage('ui.4d9c0d0fd250'),
      detail: uiMessage('ui.2c0c1378123e', { p0: required }),
    };
  }
  const needsDisplay = project.requires_display === true || project.template === 'local-hmi-preview';
  if (needsDisplay && board.headless !== false) {
    return {
      status: 'mismatch',
      badge_text: uiMessage('ui.ba82d1cf1525'),
      detail: uiMessage('ui.225d1a8d6778'),
    };
  }
  if (required !== board.profile_id) {
    return {
      status: 'mismatch',
      badge_text: uiMessage('ui.2e283edcc22f', { p0: required }),
      detail: uiMessage('ui.6bb1ca7f3d54', { p0: board.profile_id, p1: board.model }),
    };
  }
  const needed = (project.peripherals ?? profilePeripherals(required)).map((name) =>
    name === 'can0' ? 'can' : name,
  );
  const missing = needed.filter((name) => !board.peripherals.includes(name));
  if (missing.length > 0) {
    return {
      status: 'mismatch',
      badge_text: uiMessage('ui.46a8ddd1031f', { p0: missing.join(', ') }),
      detail: '當前連接板卡之 Board Profile 未包含所需公共介面。',
    };
  }
  return {
    status: 'compatible',
    badge_text: uiMessage('ui.8d093a238526'),
    detail: uiMessage('ui.4bf4054c557b', { p0: board.model, p1: needed.length }),
  };
}
