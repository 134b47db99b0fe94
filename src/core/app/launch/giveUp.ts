import { errorText } from '../../../shared/errorText';

/** Ends a start that cannot go on, and says why. */
export function giveUp(reason: unknown): never {
  console.error(`[Start] ${errorText(reason)}`);
  process.exit(1);
}
