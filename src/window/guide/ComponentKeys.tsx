/*
 * Looks up the shortcut of a documented component and shows it as a key label, following changes
 * of the labels.
 */
import { useAtomValue } from 'jotai';
import { shortcutOf } from '../../shared/guide/uiCatalog';
import type { UiComponentDoc } from '../../shared/guide/uiDocs';
import { KeyLabel } from '../../ui';
import { getShortcutLabelAtom } from '../state/keybindings';

/** The keys that do the same as a component. */
export function ComponentKeys({ component }: { component: UiComponentDoc | null }) {
  const labels = useAtomValue(getShortcutLabelAtom);
  const keys = component && shortcutOf(component, labels);
  // Without a component or a shortcut, nothing is drawn.
  return keys && <KeyLabel>{keys}</KeyLabel>;
}
