/** What a key does to the line that the user is writing. */
export type DraftEffect = 'submit' | 'clear' | 'clearLine' | 'deleteWord' | 'backspace' | { append: string };

/** A sequence that begins with ESC [ is a key that somebody pressed, or an answer of the terminal itself. */
export interface CsiKeyVerdict {
  human: boolean;
  effect?: DraftEffect;
}

const ANSWER: CsiKeyVerdict = { human: false };
const KEY: CsiKeyVerdict = { human: true };

/** Focus, cursor position, device attributes and status, modes, terminal version, mouse. */
const ANSWERS: [final: RegExp, parameters: string][] = [
  [/[IORcny]/, ''],
  [/q/, '>'],
  [/[Mm]/, '<'],
  [/u/, '?'],
];

export function classifyCsi(parameters: string, final: string): CsiKeyVerdict {
  const isAnswer = ANSWERS.some(([finals, start]) => finals.test(final) && parameters.startsWith(start));
  if (isAnswer) return ANSWER;
  return final === 'u' ? classifyKittyKey(parameters) : KEY;
}

const RELEASED = '3';
const ENTER = [13, 57414];
const FIRST_FUNCTION_KEY = 57344;

/** The kitty keyboard protocol: code[:…];modifiers[:event type];… */
function classifyKittyKey(parameters: string): CsiKeyVerdict {
  const [codes = '', modifierField = ''] = parameters.split(';');
  const [modifierValue = '', eventType] = modifierField.split(':');
  if (eventType === RELEASED) return ANSWER;

  const code = wholeNumber(codes.split(':')[0]);
  if (!code) return KEY;
  const modifiers = Math.max(0, wholeNumber(modifierValue) - 1);
  const [shift, alt, ctrl, meta] = [1, 2, 4, 8].map((bit) => (modifiers & bit) !== 0);
  const effect = (): DraftEffect | undefined => {
    if (ENTER.includes(code)) {
      if (alt || ctrl || meta) return undefined;
      return shift ? { append: '\n' } : 'submit';
    }
    if (ctrl && !alt && !meta && /[cuw]/i.test(character(code))) {
      return CONTROL_KEYS[character(code).toLowerCase()];
    }
    if (code === 127 || code === 8) return (alt || ctrl) && !meta ? 'deleteWord' : 'backspace';
    const isText = !ctrl && !alt && !meta && code >= 32 && code < FIRST_FUNCTION_KEY;
    return isText ? { append: character(code) } : undefined;
  };
  return { human: true, effect: effect() };
}

const CONTROL_KEYS: Record<string, DraftEffect> = { c: 'clear', u: 'clearLine', w: 'deleteWord' };

const wholeNumber = (text = '') => (/^\d+$/.test(text) ? Number(text) : 0);
const character = (code: number) => (code <= 0x10ffff ? String.fromCodePoint(code) : '');
