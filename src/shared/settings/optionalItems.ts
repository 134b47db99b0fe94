import { t } from '../language';

/** Something that the status bar or a terminal card shows when the user wants it. */
export interface OptionalItem {
  id: string;
  label: string;
  hint: string;
}

export const ALL_STATUS_BAR_ITEMS: readonly OptionalItem[] = [
  { id: 'target_ssh', label: t('ui.752c92357051'), hint: t('ui.5748ed8c02d2') },
  { id: 'toolchain_abi', label: t('ui.5115741917cf'), hint: t('ui.56dc67678333') },
  { id: 'active_terminal', label: t('ui.906fea2235a5'), hint: t('ui.cd97175c1d48') },
  { id: 'panel_toggles', label: t('ui.f809829a2554'), hint: t('ui.2eed817cab33') },
  { id: 'llm_tier', label: t('ui.5716bb389565'), hint: t('ui.c38dbd661178') },
];

export const ALL_TERMINAL_CARD_ITEMS: readonly OptionalItem[] = [
  cardItem('branch'),
  cardItem('cwd'),
  cardItem('status_text'),
  cardItem('agent_badge'),
];

function cardItem(id: string): OptionalItem {
  return { id, label: t(`terminalCard.item.${id}`), hint: t(`terminalCard.item.${id}Hint`) };
}
