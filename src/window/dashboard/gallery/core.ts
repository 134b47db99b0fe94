import { completeCore } from '../../state/core';
import { ROWS, SUMMARY } from './samples';

/** A core that knows the sample agents, and their copies in a crowded window. */
export const sampleCore = completeCore({
  getAgentDashboard: async () =>
    ['', ' 1', ' 2', ' 3', ' 4'].flatMap((copy) =>
      ROWS.map((row) => ({ ...row, sessionId: row.sessionId + copy })),
    ),
  getDashboardProjectLinks: async () => ({
    pulls: 'https://git.test/pulls',
    issues: 'https://git.test/issues',
  }),
  summarizeDashboardAgent: async ({ scope }) =>
    scope === 'reply' ? { summary: SUMMARY } : { taskRecap: SUMMARY.task },
});
