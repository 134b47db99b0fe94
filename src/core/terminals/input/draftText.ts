/** Ctrl+U: the line under the cursor goes, the lines above it stay. */
export function clearDraftLine(draft: string): string {
  return draft.slice(0, lineStart(draft));
}

/** Ctrl+W: the last word of the line goes, with the blanks behind it. */
export function deleteDraftWord(draft: string): string {
  const start = lineStart(draft);
  let end = draft.length;
  while (end > start && ' \t'.includes(draft.charAt(end - 1))) end--;
  while (end > start && /\S/.test(draft.charAt(end - 1))) end--;
  return draft.slice(0, end);
}

export function deleteDraftCharacter(draft: string): string {
  return draft.replace(/[\ud800-\udbff][\udc00-\udfff]$|[\s\S]$/, '');
}

const lineStart = (draft: string) => Math.max(draft.lastIndexOf('\r'), draft.lastIndexOf('\n')) + 1;
