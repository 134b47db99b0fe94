/** What is known about a crash. */
export interface Findings {
  signal?: string;
  reason?: string;
  frames: string[];
  /** All that the tool has printed. */
  output?: string;
}

/** For a program with several threads gdb names the thread in place of "Program". */
export function readGdb(output: string): Findings {
  const [, signal, reason] = /^(?:Program|Thread .*?) received signal (\w+), (.*)$/m.exec(output) ?? [];
  return { signal, reason: reason?.trim(), frames: linesLike(/^#/, output), output };
}

export function readLldb(output: string): Findings {
  const reason = /stop reason = (.*)/.exec(output)?.[1]?.trim();
  const signal = reason?.match(/\b(?:EXC_|SIG)[A-Z0-9_]+/)?.[0];
  return { signal, reason, frames: linesLike(/^(\*\s*)?frame #\d+:/, output), output };
}

export function readSanitizer(output: string): Findings {
  const reason = /SUMMARY: (?:Address|UndefinedBehavior)Sanitizer: (.*)/.exec(output)?.[1]?.trim();
  return { reason, frames: linesLike(/runtime error:|^#\d+\s+0x[0-9a-f]+/i, output), output };
}

/** The panics and tracebacks that programs print themselves. */
export function readOwnOutput(output: string): Findings {
  const frames = linesLike(/panicked at|^\d+:\s+\w|^at |^File "/, output);
  const [, place, message = ''] =
    /(thread '[^'\n]*'(?: \(\d+\))? panicked at .*)(?:\r?\n(.*))?/.exec(output) ?? [];
  return place
    ? { signal: 'RUST_PANIC', reason: `${place.trim()} ${message.trim()}`.trim(), frames }
    : { frames };
}

function linesLike(pattern: RegExp, text: string): string[] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => pattern.test(line));
}
