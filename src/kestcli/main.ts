import { withLanguageMetadata } from '../shared/language/authoredText';
import { answerTo } from './commands/commands';

// One JSON record is all that a run prints, whether it went well or not.
const answer = withLanguageMetadata(answerTo(process.argv.slice(2), process.env));
// A reader such as `head` may leave before the end.
process.stdout.on('error', () => {});
process.stdout.write(`${JSON.stringify(answer, null, process.stdout.isTTY ? 2 : 0)}\n`);
process.exitCode = answer.ok ? 0 : 1;
