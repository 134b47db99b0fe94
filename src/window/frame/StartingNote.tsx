import { useAtomValue } from 'jotai';
import { say } from '../../shared/language';
import { Working } from '../../ui';
import { isProjectStoreUnreadableAtom } from '../state/projects/projects';

/** Projects and terminals may yet come; not while their list is damaged, which the stage says. */
export function StartingNote() {
  return useAtomValue(isProjectStoreUnreadableAtom) ? null : (
    <Working>{say('Reading projects and terminals…')}</Working>
  );
}
