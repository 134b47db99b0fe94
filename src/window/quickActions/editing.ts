import { atom } from 'jotai';
import { errorText } from '../../shared/errorText';
import { say, t } from '../../shared/language';
import type { QuickActionsSnapshot, QuickActionsWriteResult } from '../../shared/settings/records';
import type { WindowContext } from '../state/context';
import { showNotice } from '../state/notice';
import { quickActionsAtom, sectionOf, settingsAtom } from '../state/settings';

export const isQuickActionsDialogOpenAtom = atom(false);

const draftAtom = atom<{ of: QuickActionsSnapshot | null; text: string } | null>(null);

/** The text being edited. It outlives the dialog, until another version of the file comes in. */
export const quickActionsTextAtom = atom(
  (get) => {
    const snapshot = get(quickActionsAtom);
    const draft = get(draftAtom);
    return draft && draft.of === snapshot ? draft.text : (snapshot?.rawText ?? '');
  },
  (get, set, text: string) => set(draftAtom, { of: get(quickActionsAtom), text }),
);

/** What became of a try to save, reset or open the file. */
export interface EditOutcome {
  ok: boolean;
  text: string;
}

/** Changes the file of the quick actions, here or in the user's editor. */
export class QuickActionsEditing {
  constructor(private readonly window: WindowContext) {}

  readonly edit = async (): Promise<void> => {
    const { store } = this.window;
    if (sectionOf(store.get(settingsAtom), 'workbench').json_editor === 'internal') {
      store.set(isQuickActionsDialogOpenAtom, true);
      return;
    }
    const failure = await this.openFile();
    if (failure) showNotice(store, failure.text);
  };

  /** Answers only a failure: the editor shows the rest. */
  async openFile(): Promise<EditOutcome | undefined> {
    const answer = await this.window.core.openQuickActionsFile().catch(failed);
    return answer.ok ? undefined : { ok: false, text: answer.error || t('editor.failed') };
  }

  async save(): Promise<EditOutcome> {
    const { core, store } = this.window;
    const answer = await core.saveQuickActions(store.get(quickActionsTextAtom)).catch(failed);
    if (this.adopt(answer)) return { ok: true, text: say('✓ Saved quickActions.json') };
    return { ok: false, text: (!answer.ok && answer.error) || say('Invalid JSON') };
  }

  async reset(): Promise<EditOutcome | undefined> {
    const answer = await this.window.core.resetQuickActions().catch(failed);
    return this.adopt(answer) ? { ok: true, text: say('✓ Reset to default quickActions.json') } : undefined;
  }

  private adopt(answer: QuickActionsWriteResult): boolean {
    if (answer.ok) this.window.store.set(quickActionsAtom, answer.snapshot);
    return answer.ok;
  }
}

const failed = (error: unknown) => ({
  ok: false as const,
  error: errorText(error),
});
