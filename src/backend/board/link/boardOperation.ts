import { AsyncLocalStorage } from 'node:async_hooks';
import { uiText } from '../../../shared/language/authoredText';
import type { BoardConnection, ConnectedBoard, MissingBoard } from '../../../shared/projects/board';
import { Turns } from '../../../shared/turns';
import { answerRefusals, type Failure } from '../../refusal';
import { discover_ethernet_and_ssh } from './discovery';

/** A value that holds for everything which a piece of work calls, until that work has ended. */
class Scope<T> {
  private readonly storage = new AsyncLocalStorage<{ value?: T }>();

  get current(): T | undefined {
    return this.storage.getStore()?.value;
  }

  async run<R>(value: T, work: () => Promise<R>): Promise<R> {
    const store: { value?: T } = { value };
    try {
      return await this.storage.run(store, work);
    } finally {
      // A timer that the work has left behind still sees this store.
      store.value = undefined;
    }
  }
}

const foundBoard = new Scope<ConnectedBoard>();
const ownTurn = new Scope<true>();
const queue = new Turns();

/** An operation that has the board to itself. Without a board, or when it refuses, the answer says why. */
export function onBoard<T>(work: (board: ConnectedBoard) => Promise<T>): Promise<T | Failure> {
  return withBoard((board) => boardTurn(() => work(board)));
}

/** The same for one that also builds on this computer, or only looks: it takes a `boardTurn` where it needs one. */
export async function withBoard<T>(work: (board: ConnectedBoard) => Promise<T>): Promise<T | Failure> {
  const board = await findBoard();
  return board.connected ? answerRefusals(() => usingBoard(board, () => work(board))) : notConnected(board);
}

/** The full discovery; inside an operation, the board that it has found. */
export async function findBoard(): Promise<BoardConnection> {
  return foundBoard.current ?? discover_ethernet_and_ssh(true);
}

/** Lets the operations that some work calls use a board that has just been found. */
export function usingBoard<T>(board: ConnectedBoard, work: () => Promise<T>): Promise<T> {
  return foundBoard.run(board, work);
}

/**
 * Waits until nobody else works on the board; who has the turn already goes on. There is one queue, since one board
 * has up to three addresses.
 */
export function boardTurn<T>(work: () => Promise<T>): Promise<T> {
  return hasBoardTurn() ? work() : queue.take('board', () => ownTurn.run(true, work));
}

export const hasBoardTurn = () => ownTurn.current === true;

export function notConnected({ error }: MissingBoard): Failure {
  return { ok: false, error: error ?? uiText('Board not connected') };
}
