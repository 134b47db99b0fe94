export const cardId = (sessionId: string) => `dashboard-agent-${sessionId}`;

/** Brings an agent's card into view, and the keyboard to it. */
export function showCard(sessionId: string): void {
  const card = document.getElementById(cardId(sessionId));
  card?.focus({ preventScroll: true });
  card?.scrollIntoView({ block: 'nearest' });
}

/** Unfolds the reply box of an agent's card, ready for typing. */
export function focusReply(sessionId: string): void {
  const card = document.getElementById(cardId(sessionId));
  const box = card?.querySelector<HTMLDetailsElement>('.reply-box');
  if (box) box.open = true;
  showCard(sessionId);
  card?.querySelector('textarea')?.focus({ preventScroll: true });
}
