/** A busy agent may take its time to draw what was opened. */
const OPENING_MS = 2000;

/** Whether it was the user who has opened what stands in place of the agent's input box: a menu, settings, a viewer. */
export class UsersMenu {
  private lastOpener = Number.NEGATIVE_INFINITY;
  private isOpen = false;

  /** The user has pressed a key, in sight of the input box, that may open something. */
  noteOpener(): void {
    this.lastOpener = Date.now();
  }

  /** To be asked soon after such a key, and whenever it matters. */
  look(isBoxCovered: () => boolean): boolean {
    const isOpening = Date.now() - this.lastOpener < OPENING_MS;
    this.isOpen = (this.isOpen || isOpening) && isBoxCovered();
    return this.isOpen;
  }

  forget(): void {
    this.lastOpener = Number.NEGATIVE_INFINITY;
    this.isOpen = false;
  }
}
