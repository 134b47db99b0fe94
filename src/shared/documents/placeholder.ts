/** What a server answers for a document whose text it does not have. */
export const SERVER_PLACEHOLDER_DOC_RE = /^# .*\n\nDocument ID: `[^`]+`\s*$/;
