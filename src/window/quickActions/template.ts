import { quoteAfter, type ShellKind } from './shellTemplate';

export interface TemplateValues {
  host: string;
  project_name: string;
  project_path: string;
  lang: string;
  build_cmd: string;
}

export const TEMPLATE_VARIABLES = ['host', 'project_name', 'project_path', 'lang', 'build_cmd'] as const;

export const usesVariable = (template: string, name: keyof TemplateValues) =>
  template.includes(`\${${name}}`);

const VARIABLE = new RegExp(`\\$\\{(${TEMPLATE_VARIABLES.join('|')})\\}`, 'g');

/**
 * The text to type for a quick action. Names and folders come from anywhere, so none of them can end the line or,
 * in a shell, be more than a word. The build command is one: it goes into a shell as it is, line breaks included.
 */
export function interpolateQuickActionTemplate(
  template: string,
  values: TemplateValues,
  shell?: ShellKind,
): string {
  return template.replace(VARIABLE, (_, name: keyof TemplateValues, at: number) => {
    if (name !== 'build_cmd') {
      const value = onOneLine(values[name]);
      return shell ? quoteAfter(template.slice(0, at), value, shell) : value;
    }
    const command = values.build_cmd || 'make check';
    return shell ? command.replace(/[^\P{Cc}\n\r\t]+/gu, ' ') : onOneLine(command);
  });
}

/** A control character that is typed for the user would submit the line or interrupt the program. */
export function onOneLine(text: string): string {
  return text.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ');
}
