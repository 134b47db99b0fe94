import { uiText } from '../shared/language/authoredText';

/** The parts that later versions bring, with what their absence is told by. */
const ABSENT_PARTS = {
  inspector: uiText('The desktop inspector is not part of this version yet.'),
};

export type AbsentPart = keyof typeof ABSENT_PARTS;

/** The answer to everything that is asked of such a part. */
export function notAvailable(part: AbsentPart) {
  return { ok: false as const, error_code: 'not_available', error: ABSENT_PARTS[part] };
}
