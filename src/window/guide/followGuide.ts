import { errorText } from '../../shared/errorText';
import type { HubLink } from '../hub/hubLink';
import type { WindowContext } from '../state/context';
import { auditChanges, auditClick } from './audit';
import { ensureModalStackObserver } from './pointing/modalStack';
import { followTyping } from './typing';

/** What the guide needs of a window from its start: notes of what happens, and an ear for its commands. */
export function followGuide(window: WindowContext, hub: HubLink): void {
  ensureModalStackObserver();
  auditChanges(window);
  followTyping(window);
  document.addEventListener('click', (event) => auditClick(window, event), { capture: true, passive: true });
  window.core.onGuideUiCommand(async (command) => {
    try {
      const { handleGuideUiCommand } = await import('./commands/commands');
      await handleGuideUiCommand(window, hub, command);
    } catch (error) {
      window.core.ackGuideUiCommand({ requestId: command.requestId, ok: false, error: errorText(error) });
    }
  });
}
