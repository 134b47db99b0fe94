/** Attributes that give any element a tooltip. `TooltipLayer` shows it, so a page needs that once. */
export function tooltip(text: string | undefined, shortcut?: string) {
  return text ? { 'data-tooltip': text, 'data-tooltip-key': shortcut || undefined } : {};
}
