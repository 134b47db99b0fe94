/** The file that a makefile links, as far as it can be told from its text. Object files are none. */
export function makefileOutput(text: string): string | undefined {
  const variables = new Map(
    [...text.matchAll(/^[ \t]*(\w+)[ \t]*[:?]?=[ \t]*([\w./-]+)[ \t]*$/gm)].map(
      ([, name = '', value = '']): [string, string] => [name, value],
    ),
  );
  const plain = text.replace(/\$[({](\w+)[)}]/g, (whole, name) => variables.get(name) ?? whole);
  let target = '';
  for (const line of plain.split('\n')) {
    target = /^([^\s:=#]+)[ \t]*:(?!=)/.exec(line)?.[1] ?? target;
    const output = /-o[ \t]+([\w./-]+)/.exec(line.replaceAll('$@', target))?.[1];
    if (output && !output.endsWith('.o')) return output;
  }
  return LINKED_BY_ITSELF.exec(plain)?.[1];
}

/** Make knows how to link a program from a file of the same name: such a rule has no recipe. */
const LINKED_BY_ITSELF = /^([\w.-]+)[ \t]*:[^\n]*[ \t]\1\.(?:c|cc|cpp|o)\b[^\n]*(?:\n(?!\t)|$)/m;
