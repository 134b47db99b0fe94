/*
 * Serves the recent Autopilot log and clears it on request.
 */
import type { RequestHandlers, WindowEventsOut } from '../app/requests';
import type { AutopilotLog } from '../terminals/autopilot/autopilotLog';

export function autopilotReportRequests(
  log: Pick<AutopilotLog, 'recent' | 'clear'>,
  windows: Pick<WindowEventsOut, 'broadcastToAllWindows'>,
): RequestHandlers {
  return {
    getAutopilotReport: () => log.recent(),
    clearAutopilotReport: () => {
      log.clear();
      // Sent after the log is emptied, so a window that asks again finds the cleared state.
      windows.broadcastToAllWindows('onAutopilotCleared');
      return true;
    },
  };
}
