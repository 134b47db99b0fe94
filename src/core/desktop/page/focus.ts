/** A page keeps the focus while one of its frames has it: its own blur may mean no more than that. */
export function followFocus(report: () => void): void {
  report();
  window.addEventListener('focus', report);
  window.addEventListener('blur', () => setTimeout(report));
}
