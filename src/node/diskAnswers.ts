import { statfs } from 'node:fs/promises';
import { dirname, parse, resolve } from 'node:path';

const USUAL_PATIENCE_MS = 5000;
/** The disk that the application runs from. */
const OWN_DISK = parse(process.execPath).root;

interface Question {
  since: number;
  answered: Promise<void>;
}

/** By folder. */
const open = new Map<string, Question>();

/**
 * Whether a folder can be looked at now. A network disk that has gone away answers only when it is back: what looks
 * there itself would hold the whole process for so long, and what looks there in the background one of the few threads
 * for files. So the folders around are asked first, and all that lies on such a disk waits for one answer.
 */
export async function diskAnswers(path: string, patienceMs = USUAL_PATIENCE_MS): Promise<boolean> {
  const folder = resolve(path);
  const parent = dirname(folder);
  if (parent !== folder && !(await diskAnswers(parent, patienceMs))) return false;
  const { since, answered } = open.get(folder) ?? ask(folder);
  const rest = Math.max(0, since + patienceMs - performance.now());
  return new Promise((answer) => {
    const timer = setTimeout(async () => {
      // Where the process or all its threads for files were busy, this comes after the folder's answer.
      await statfs(OWN_DISK).catch(() => {});
      setImmediate(answer, false);
    }, rest);
    void answered.then(() => {
      clearTimeout(timer);
      answer(true);
    });
  });
}

function ask(folder: string): Question {
  const settle = () => void open.delete(folder);
  // Unlike other facts, how full a disk is comes from the disk itself. "No such folder" is an answer, too.
  const question = { since: performance.now(), answered: statfs(folder).then(settle, settle) };
  open.set(folder, question);
  return question;
}
