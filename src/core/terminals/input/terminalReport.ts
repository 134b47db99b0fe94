const REPORT = [
  '\\[<\\d+;\\d+;\\d+[Mm]', // mouse, in SGR form
  '\\[M[\\s\\S]{3}', // mouse, in its first form
  '\\[[IO]', // focus
  '\\[\\??[\\d;]*R', // cursor position
  '\\[[?>=]?[\\d;]*c', // device attributes
  '\\[\\??[\\d;]*n', // device status
  '\\[\\??[\\d;]*\\$y', // modes
  '\\[\\?[\\d;]*u', // keyboard flags
  '\\[[\\d;]*t', // window
  '\\][\\d;][^\\x07\\x1b]*(?:\\x07|\\x1b\\\\)', // colours and the like
  'P[^\\x1b]*\\x1b\\\\', // settings and capabilities
];
const TERMINAL_REPORT = new RegExp(`^(?:\\x1b(?:${REPORT.join('|')}))+$`);

/** Whether the data is nothing but what a terminal says by itself. */
export function isTerminalReport(data: string): boolean {
  return TERMINAL_REPORT.test(data);
}
