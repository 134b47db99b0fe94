import type { ProviderStatus } from '../../../shared/agents/providerStatus';
import type { SettingsSnapshot } from '../../../shared/settings/records';
import type { Caller, WindowEventsOut } from '../../app/requests';
import type { ProviderManager } from '../../models/providerManager';
import type { SessionStore } from '../../settings/sessionStore';

/** Tells the other windows of changed settings, and knows what they have heard last. */
export class SettingsNews {
  #toldText: string;

  constructor(
    private readonly store: Pick<SessionStore, 'getSettingsSnapshot'>,
    private readonly windows: WindowEventsOut,
    private readonly models: Pick<ProviderManager, 'getStatus'>,
  ) {
    this.#toldText = store.getSettingsSnapshot().rawText;
  }

  /** So is a file that was edited in another program. */
  isNews(snapshot: SettingsSnapshot): boolean {
    return snapshot.rawText !== this.#toldText;
  }

  /** The settings as they hold now, with the status that follows from them. */
  current(snapshot = this.store.getSettingsSnapshot()): {
    snapshot: SettingsSnapshot;
    providerStatus: ProviderStatus;
  } {
    return { snapshot, providerStatus: this.models.getStatus() };
  }

  /** Answers what it has told. */
  tellOthers(caller: Caller, snapshot?: SettingsSnapshot): ReturnType<SettingsNews['current']> {
    const news = this.current(snapshot);
    this.#toldText = news.snapshot.rawText;
    this.windows.toOthers(caller, 'onSettingsUpdated', news);
    return news;
  }
}
