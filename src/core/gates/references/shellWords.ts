/** A word: quoted stretches (the last may stay open), escaped characters and plain ones. */
const SHELL_WORD = /(?:'[^']*'?|"(?:\\.|[^"])*"?|\\.|\S)+/gs;
const SHELL_QUOTING = /'([^']*)'?|"((?:\\.|[^"])*)"?|\\(.)/gs;
/** In scripts a backslash outside quotes is an ordinary character: it may belong to a Windows path. */
const SCRIPT_WORD = /(?:'[^']*'?|"(?:\\.|[^"])*"?|\S)+/gs;
const SCRIPT_QUOTING = /'([^']*)'?|"((?:\\.|[^"])*)"?/gs;
const SCRIPT_PIECE = /'[^']*'?|"(?:\\.|[^"])*"?|&&|\$\(|\\[()]|./gs;
const SEPARATORS = new Set(['\n', ';', '|', '&&']);

/** The words of a command as a POSIX shell would part them. Nothing is expanded. */
export function splitShellWords(text = ''): string[] {
  if (text.includes('\0')) throw new Error('Unsafe NUL byte in argument string.');
  return (text.trim().match(SHELL_WORD) ?? []).map((word) =>
    word.replace(
      SHELL_QUOTING,
      (_, single?: string, double?: string, escaped?: string) =>
        single ?? double?.replace(/\\(["\\$`\n])/g, '$1') ?? escaped ?? '',
    ),
  );
}

/** The single commands of a package script or of a recipe. The parentheses of a subshell are segments of their own. */
export function splitShellCommandSegments(script: string): string[] {
  const segments = [''];
  const open: string[] = [];
  for (const piece of script.match(SCRIPT_PIECE) ?? []) {
    if (piece === '(' || piece === '$(') open.push(piece);
    const isOfSubshell = piece === '(' || (piece === ')' && open.pop() === '(');
    if (isOfSubshell) segments.push(piece, '');
    else if (SEPARATORS.has(piece)) segments.push('');
    else segments[segments.length - 1] += piece;
  }
  return segments.map((segment) => segment.trim()).filter(Boolean);
}

export function tokenizeShellSegment(segment: string): string[] {
  return (segment.match(SCRIPT_WORD) ?? [])
    .map((word) =>
      word.replace(
        SCRIPT_QUOTING,
        (_, single?: string, double?: string) => single ?? double?.replace(/\\(.)/gs, '$1') ?? '',
      ),
    )
    .filter(Boolean);
}

/** Each command of a script as its program and arguments, without the variables that are set before it. */
export function commandsOf(script: string): string[][] {
  return splitShellCommandSegments(script).flatMap((segment) => {
    const words = tokenizeShellSegment(segment);
    const program = words.findIndex((word) => !/^[A-Za-z_]\w*=/.test(word));
    return program < 0 ? [] : [words.slice(program)];
  });
}
