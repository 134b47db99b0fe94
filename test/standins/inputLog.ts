import { readIfThere } from '../../src/node/readIfThere';
import { PASTE_END, PASTE_START } from '../../src/shared/terminals/paste';

/** What a stand-in agent that was started with this `AGENT_INPUT_LOG` has been typed, pasted or not. */
export function readTyped(log: string, agent: string): string {
  return (readIfThere(`${log}.${agent}`) ?? '').replaceAll(PASTE_START, '').replaceAll(PASTE_END, '');
}
