import courierSource from '../page/courier?script';
import type { Session } from '../protocol/connection';
import { COURIER } from './pageScripts';
import { type Receiver, receiverIn } from './receiver';

/**
 * Brings long texts into a page through a worker of it: what comes over the protocol is a script, and this one is
 * compiled in the worker's thread.
 */
export class Courier {
  #receiver: Receiver | undefined;
  #isAsked = false;

  constructor(
    private readonly session: Session,
    private readonly page: Promise<Receiver>,
  ) {}

  /** The first who asks has the worker started, and goes without it. */
  get receiver(): Receiver | undefined {
    if (!this.#isAsked) {
      this.#isAsked = true;
      // A page that is gone needs none.
      this.#start().catch(() => {});
    }
    return this.#receiver;
  }

  async #start(): Promise<void> {
    const page = await this.page;
    const worker = this.#nextWorker();
    await page.call('startCourier', []);
    const expression = `(() => { ${courierSource}; return script.openCourier(); })()`;
    this.#receiver = await receiverIn(await worker, { expression });
  }

  #nextWorker(): Promise<Session> {
    return new Promise((resolve) => {
      const stop = this.session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        if (targetInfo.title !== COURIER) return;
        stop();
        resolve(this.session.connection.session(sessionId));
      });
    });
  }
}
