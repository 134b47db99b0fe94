import { OneShot } from './oneShot';

const EVALUATE_DELAY_MS = 120;
const EVALUATE_MAX_WAIT_MS = 400;
/**
 * For a moment after a signal, the frames that the tool draws are read soon: they show what it meant. Some tools
 * draw all the time, so that no pause comes.
 */
const ALERT_MS = 1000;
const ALERT_EVALUATE_MS = 40;

/** When the screen is read: after a pause in the output, or a while into a burst. */
export class EvaluationSchedule {
  private readonly pause = new OneShot();
  private readonly early = new OneShot();
  private firstPendingAt: number | undefined;
  private alertUntil = 0;

  constructor(private readonly evaluate: (isEarly: boolean) => void) {}

  noteOutput(): void {
    if (Date.now() < this.alertUntil) this.evaluateEarly();
    this.scheduleEvaluate();
  }

  noteSignal(): void {
    this.alertUntil = Date.now() + ALERT_MS;
    this.evaluateEarly();
  }

  scheduleEvaluate(): void {
    const now = Date.now();
    this.firstPendingAt ??= now;
    if (this.pause.isArmed && now - this.firstPendingAt >= EVALUATE_MAX_WAIT_MS) return;
    this.pause.start(EVALUATE_DELAY_MS, () => {
      this.firstPendingAt = undefined;
      this.evaluate(false);
    });
  }

  stop(): void {
    this.firstPendingAt = undefined;
    this.pause.stop();
    this.early.stop();
  }

  private evaluateEarly(): void {
    if (!this.early.isArmed) this.early.start(ALERT_EVALUATE_MS, () => this.evaluate(true));
  }
}
