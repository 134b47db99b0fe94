import { statfs } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';

const USUAL_PATIENCE_MS = 5000;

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
  const rest = since + patienceMs - performance.now();
  if (rest <= 0) return false;
  return new Promise((answer) => {
    // An answer may have come while the process was busy.
    const timer = setTimeout(() => setImmediate(answer, false), rest);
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
