export const MAKEFILES: readonly string[] = ['Makefile', 'GNUmakefile', 'makefile'];

/** The program that a makefile links, as far as it can be told from its text. Object files and libraries are none. */
export function makefileOutput(text: string): string | undefined {
  const variables = new Map<string, string>();
  const fillIn = (part: string) =>
    part.replace(/\$[({](\w+)[)}]/g, (whole, name) => variables.get(name) ?? whole);
  for (const [, name = '', value = ''] of text.matchAll(ASSIGNMENT)) {
    variables.set(name, fillIn(value).slice(0, MAX_VALUE));
  }
  const plain = fillIn(text);
  let target = '';
  for (const line of plain.split('\n')) {
    target = /^([^\s:=#]+)[ \t]*:(?!=)/.exec(line)?.[1]?.slice(0, MAX_VALUE) ?? target;
    const output = /-o[ \t]+([\w./][\w./-]*)/.exec(line.replaceAll('$@', target))?.[1];
    if (output && !/\.o$|\/$/.test(output) && !line.includes('-shared')) return output;
  }
  return LINKED_BY_ITSELF.exec(plain)?.[1] ?? wantedWithoutRule(plain);
}

/** What "all" asks for first, when make alone knows how to link it. */
function wantedWithoutRule(text: string): string | undefined {
  const name = /^all[ \t]*:[ \t]*([\w.-]+)/m.exec(text)?.[1];
  return name && text.split('\n').some((line) => /^[^\s:=#]+/.exec(line)?.[0] === name) ? undefined : name;
}

const ASSIGNMENT = /^[ \t]*(\w+)[ \t]*[:?]?=[ \t]*([\w./$(){}-]+)[ \t]*$/gm;
/** Variables that are made of each other again and again would fill the memory. */
const MAX_VALUE = 200;

/** Make knows how to link a program from a file of the same name: such a rule has no recipe. */
const LINKED_BY_ITSELF = /^([\w.-]+)[ \t]*:[^\n]*[ \t]\1\.(?:c|cc|cpp|o)\b[^\n]*(?:\n(?!\t)|$)/m;
