/** How the vendors' keys and tokens look, and how people write down a secret with its name. */
const SECRET_PATTERNS = [
  /\bBearer\s+[\w.\-+/=]{8,}\b/gi,
  /\bsk-[\w-]{10,}\b/g,
  /\bAIza[\w-]{16,}\b/g,
  /\bgh[pousr]_[A-Za-z0-9]{12,}\b/g,
  /\bxox[baprs]-[A-Za-z0-9-]{10,}\b/g,
  /\b(?:api[_-]?key|token|secret|password)\s*[:=]\s*\S+/gi,
];

export function redactSecrets(text: string): string {
  return SECRET_PATTERNS.reduce((redacted, pattern) => redacted.replace(pattern, '[REDACTED]'), text);
}
