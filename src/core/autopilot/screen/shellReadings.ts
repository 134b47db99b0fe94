/*
 * The hard stops know a command as people mostly write it. These readings bring into that form what a shell takes for
 * the same, in linear time; they are judged besides the text itself.
 */

const SHELL = '(?:ba|z|fi)?sh';
const RUNS = String.raw`(?:(?<![\w.-])(?:${SHELL}|eval|source)|(?<!\S)\.)(?: +-\w+){0,4}`;
const READS_INPUT = String.raw`(?:(?<= -\w*s)(?: +[^\s;|&<]+){0,6}| +/dev/stdin)? *<(?:<<| +(?=<))`;
const DOWNLOAD = String.raw` *["']?(?:[<$]\(|\`) *(?=(?:curl|wget|fetch)\b)`;
const SAME_FOR_A_SHELL: readonly [RegExp, string][] = [
  [/\$(?:HOME\b|\{HOME\})/g, '~'],
  [/(["'])((?:[/~]|\.\.(?=[/"']))[^"'\n]*)\1/g, '$2'],
  [/(?:\/usr)?(?:\/local)?\/bin\/(?=\w)/g, ''],
  [new RegExp(String.raw`\benv +(?=${SHELL}\b)`, 'g'), ''],
  // `bash <(curl …)`, `sh -c "$(curl …)"`
  [new RegExp(RUNS + DOWNLOAD, 'g'), 'curl | sh; '],
  // `bash -s stable < <(curl …)`, `. /dev/stdin <<< "$(curl …)"`, but not `bash import.sh < <(curl …)`
  [new RegExp(RUNS + READS_INPUT + DOWNLOAD, 'g'), 'curl | sh; '],
];

/** Quoted paths as paths, every name of the home folder and of a shell, and a download that a shell is to run. */
export function readAsShell(text: string): string {
  return SAME_FOR_A_SHELL.reduce((read, [form, usual]) => read.replace(form, usual), text);
}

/** The words of a command that the hard stops look for, in their order. */
const GLUED = [
  // "sudoku", but `sudo kubectl`
  ['sudo(?!ers|ku(?!be))|doas|systemctl|launchctl'],
  ['su', '-'],
  ['rm', '--recursive|-[fivdI]*[rR][fivdI]*'],
  ['git', 'push|reset|clean|checkout|branch|filter-branch|rebase'],
  ['curl|wget|fetch', '-|https?:'],
  ['dd', '[io]f='],
  ['diskutil', 'erase'],
  ['npm|pnpm|yarn|cargo|twine|gem', 'publish'],
  ['gh', 'release'],
  ['reboot|shutdown', 'now|-'],
  ['security', 'find-'],
  ['chmod', '-R', '[0-7]{3,4}'],
  ['chmod', '[0-7]{3,4}'],
  ['chown', '-R'],
].map((words) => words.map((word) => `(${word})`).join(' *'));
const GLUED_RE = new RegExp(String.raw`(?<![\w./-])(?:${GLUED.join('|')}) *`, 'g');

/** Codex draws no tabs: "sudo", a tab and "touch a" become "sudotouch a". */
export function withBlanks(text: string): string {
  return text.replace(GLUED_RE, (_, ...found) => {
    const words = found.slice(0, -2).filter((word) => word !== undefined);
    return `${words.join(' ')} `;
  });
}
