import { useAtomValue } from 'jotai';
import type { UiComponentDoc } from '../../shared/guide/uiDocs';
import { KeyLabel } from '../../ui';
import { getShortcutLabelAtom } from '../state/keybindings';

/** The keys that do the same as a component. */
export function ComponentKeys({ component }: { component: UiComponentDoc | null }) {
  const getShortcutLabel = useAtomValue(getShortcutLabelAtom);
  const keys = component?.commands?.map(getShortcutLabel).filter(Boolean) ?? [];
  return keys.length > 0 && <KeyLabel>{keys.join(' · ')}</KeyLabel>;
}
