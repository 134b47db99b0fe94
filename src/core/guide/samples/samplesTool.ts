/*
 * Declares one model tool and checks the arguments that come with a call to it. The spec asks the
 * model for exactly three questions, but the validator is more lenient: it gives back one to three
 * usable questions, or an error text written so that the model can correct its call.
 */
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { ToolSpec } from '../../models/calls/records';
import { toolParameters } from '../../models/calls/toolParameters';
import { compactText } from '../compactText';

export const RENDER_SAMPLE_QUESTIONS_TOOL_NAME = 'render_sample_questions';
const SAMPLES_MAX_COUNT = 3;
const [SHORTEST, LONGEST] = [4, 140];

export const GUIDE_SAMPLE_TOOL_SPECS: ToolSpec[] = [
  {
    name: RENDER_SAMPLE_QUESTIONS_TOOL_NAME,
    description:
      'Shows up to three starter buttons in the welcome area of the Pelm Guide. Give concise, natural questions in the active interface language that use the readable names of the interface.',
    parameters: toolParameters(
      {
        questions: {
          type: 'array',
          items: { type: 'string' },
          description: 'Exactly 3 short, distinct starter questions for the user.',
        },
      },
      ['questions'],
    ),
  },
];

export function validateRenderSampleQuestionsArgs(
  given: unknown,
): { questions: string[] } | { error: string } {
  if (!isPlainObject(given))
    return { error: 'Arguments must be an object containing a "questions" string array.' };
  if (!Array.isArray(given.questions)) return { error: 'Missing required "questions" array of strings.' };
  const questions: string[] = [];
  for (const entry of given.questions) {
    // This stands before the type check, so once three questions are kept, later entries are not
    // looked at and even a number among them causes no error.
    if (questions.length === SAMPLES_MAX_COUNT) break;
    if (typeof entry !== 'string') return { error: 'Every entry in "questions" must be a string.' };
    const question = compactText(entry);
    // Case is ignored and the first spelling stays: after "Open a project?" the entry "open a
    // project?" is dropped.
    const isNew = questions.every((kept) => kept.toLowerCase() !== question.toLowerCase());
    // An unsuitable entry is skipped, not refused. The call fails only when nothing is left.
    if (isNew && question.length >= SHORTEST && question.length <= LONGEST) questions.push(question);
  }
  if (questions.length > 0) return { questions };
  return { error: `Provide 1 to 3 concise non-empty questions (${SHORTEST} to ${LONGEST} characters each).` };
}
