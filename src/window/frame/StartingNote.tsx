import { useAtomValue } from 'jotai';
import { t } from '../../shared/language';
import { Working } from '../../ui';
import { isProjectStoreUnreadableAtom } from '../state/projects';

/** Projects and terminals may yet come; not while their list is damaged, which the stage says. */
export function StartingNote() {
  return useAtomValue(isProjectStoreUnreadableAtom) ? null : <Working>{t('ui.fb59a8133aef')}</Working>;
}
