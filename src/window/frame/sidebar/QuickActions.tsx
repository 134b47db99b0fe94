/*
 * Shows the quick actions that suit the window's persona and the active project's type, as a grid
 * of buttons. The list comes from the quick actions file in the settings state and is filtered
 * anew on each render; a press hands the whole action to handleExecuteQuickAction. One local
 * switch lifts the filter by project type. Icons are picked by a fixed order of fallbacks, so each
 * action gets one from the tables below.
 */
import { useAtomValue } from 'jotai';
import {
  Bug,
  CircleCheck,
  Cpu,
  FlaskConical,
  GitBranch,
  GitMerge,
  GitPullRequest,
  Hammer,
  Lightbulb,
  Pencil,
  Rocket,
  Search,
  Settings,
  SquareTerminal,
  Trash2,
} from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { say } from '../../../shared/language';
import type { QuickAction, QuickActionIcon } from '../../../shared/settings/records';
import { classNames, IconButton, tooltip } from '../../../ui';
import { activeProjectAtom } from '../../state/projects/projects';
import { quickActionsAtom } from '../../state/settings';
import { useFrameActions } from '../actions';
import { personaAtom } from '../cells';
import { PanelGuideButton } from '../PanelGuideButton';
import './QuickActions.css';
import {
  inferProjectTypeHelper,
  offeredQuickActions,
  quickActionDescription,
  quickActionLabel,
  quickActionPictograph,
} from './quickActionList';

/** The user's own buttons for the steps of a project. */
export function QuickActions() {
  const { editQuickActions, handleExecuteQuickAction } = useFrameActions();
  const persona = useAtomValue(personaAtom);
  const file = useAtomValue(quickActionsAtom);
  // The type serves twice: as the filter and, cut at its first hyphen, as the caption of the
  // filter button. 'arm-embedded-app' reads ARM there, 'desktop-app' reads DESKTOP.
  const projectType = inferProjectTypeHelper(useAtomValue(activeProjectAtom), persona);
  // Kept in the component alone, so mounting it again starts with the filtered list.
  const [showsAll, setShowsAll] = useState(false);
  // Null lifts only the filter by project type; the persona still applies, so showing all can
  // leave out some actions of the file. While there is no file the list is empty and the grid has
  // no buttons.
  const actions = offeredQuickActions(file?.config.actions ?? [], persona, showsAll ? null : projectType);
  return (
    <section className="quick-actions">
      <div className="sidebar-heading" data-tour-target="quick-actions-header">
        <h2>{say('QUICK ACTIONS')}</h2>
        <div className="sidebar-tools">
          <button
            type="button"
            className="quick-actions-filter"
            aria-pressed={showsAll}
            {...tooltip(
              showsAll
                ? say('Showing all actions in quickActions.json — click to filter by active project type')
                : say('Filtered for {p0} — click to show all actions', { p0: projectType }),
            )}
            onClick={() => setShowsAll(!showsAll)}
          >
            {showsAll ? say('ALL') : projectType.split('-')[0]?.toUpperCase()}
          </button>
          <PanelGuideButton panelId="sidebar" testId="panel-guide-quick-actions" />
          <IconButton
            label={say('Edit Quick Actions JSON ({p0})', { p0: file?.path ?? '' })}
            icon={<Pencil />}
            data-tour-target="quick-actions-edit-btn"
            onClick={editQuickActions}
          />
        </div>
      </div>
      <div className="quick-actions-grid" data-tour-target="quick-actions-grid">
        {actions.map((action) => (
          <button
            key={action.id}
            type="button"
            className={classNames('quick-action', action.accent === 'primary' && 'primary')}
            {...tooltip(quickActionDescription(action))}
            onClick={() => handleExecuteQuickAction(action)}
          >
            {quickActionIcon(action)}
            <span>{quickActionLabel(action)}</span>
          </button>
        ))}
      </div>
    </section>
  );
}

/**
 * Keyed by QuickActionIcon, so the type check fails here when a new icon name has no entry.
 */
const ICONS: Record<QuickActionIcon, ReactNode> = {
  'git-branch': <GitBranch />,
  rocket: <Rocket />,
  bug: <Bug />,
  'check-circle': <CircleCheck />,
  'git-pull-request': <GitPullRequest />,
  'git-merge': <GitMerge />,
  'trash-2': <Trash2 />,
  cpu: <Cpu />,
  terminal: <SquareTerminal />,
};

/**
 * The keys are plain strings, so the type check does not notice a missing pictograph. The key has
 * to match what quickActionPictograph returns exactly.
 */
const PICTOGRAPH_ICONS: Record<string, ReactNode> = {
  '🚀': <Rocket />,
  '🔨': <Hammer />,
  '🔍': <Search />,
  '💡': <Lightbulb />,
  '🧪': <FlaskConical />,
  '📋': <GitBranch />,
  '🐛': <Bug />,
  '⚙': <Settings />,
};

/**
 * The first match wins: the named icon, then the pictograph, then the action type. An action with
 * no icon and the pictograph 🐛 gets the bug even if its type is workbench_deploy.
 */
function quickActionIcon(action: QuickAction): ReactNode {
  if (action.icon) return ICONS[action.icon];
  // An action without a pictograph, or with one that the table lacks, finds nothing here and goes
  // on to the choice by action type.
  const pictograph = PICTOGRAPH_ICONS[quickActionPictograph(action) ?? ''];
  if (pictograph) return pictograph;
  if (action.actionType === 'workbench_deploy') return ICONS.rocket;
  // The terminal icon is the last resort for whatever type is left.
  return action.actionType === 'workbench_doctor' ? ICONS.cpu : ICONS.terminal;
}
