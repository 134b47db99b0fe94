// The program `board_tool.mjs`. The board's skill brings it into every project, so it is one file that needs only Node.
import { endChildrenOnSignals } from '../../../node/process/childGroup';
import { runBoardToolCli } from './boardToolCli';

endChildrenOnSignals();
process.exitCode = await runBoardToolCli(process.argv.slice(2));
