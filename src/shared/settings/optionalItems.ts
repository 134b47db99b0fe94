/*
 * Holds the fixed lists of what the status bar and a terminal card can show. Status bar texts are
 * written in place and passed to say, while those of the cards are requested from t by keys made
 * from the id. The ids also serve as options in the settings schema.
 */
import { say, t } from '../language';

/** Something that the status bar or a terminal card shows when the user wants it. */
export interface OptionalItem {
  id: string;
  label: string;
  hint: string;
}

export const ALL_STATUS_BAR_ITEMS: readonly OptionalItem[] = [
  {
    id: 'target_ssh',
    label: say('Target SSH & Board Link'),
    hint: say('Click to launch SSH session or inspect board'),
  },
  {
    id: 'toolchain_abi',
    label: say('Active Toolchain & ABI'),
    hint: say('Dynamic target triple for current project language'),
  },
  {
    id: 'active_terminal',
    label: say('Active Agent & CWD / Alerts'),
    hint: say('Focused terminal path or permission required alert'),
  },
  {
    id: 'panel_toggles',
    label: say('Workspace Panel Toggles'),
    hint: say('Terminals, Debug, Output & Deploy dock switches'),
  },
  {
    id: 'llm_tier',
    label: say('Active LLM Model & Tier'),
    hint: say('Current pi-core model tier & API key status'),
  },
];

export const ALL_TERMINAL_CARD_ITEMS: readonly OptionalItem[] = [
  cardItem('branch'),
  cardItem('cwd'),
  cardItem('status_text'),
  cardItem('agent_badge'),
];

function cardItem(id: string): OptionalItem {
  // The id 'branch' asks for the keys terminalCard.item.branch and terminalCard.item.branchHint,
  // so a new id involves two texts.
  return { id, label: t(`terminalCard.item.${id}`), hint: t(`terminalCard.item.${id}Hint`) };
}
