import type { FrameLocator, Locator, Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import { PATIENCE } from '../shell/application';

type Place = Page | Locator | FrameLocator;

/** Somebody at a window, who has a pointer and keys, and knows only what the screen shows. */
export class Person {
  constructor(readonly page: Page) {}

  /** The page of the project hub. */
  get hub(): FrameLocator {
    return this.page.frameLocator('.studio-iframe');
  }

  terminal(title: string): Locator {
    return this.page.locator('.terminal-pane', { hasText: title });
  }

  async see(text: string, place: Place = this.page): Promise<void> {
    await place.getByText(text).first().waitFor();
  }

  /** A button or a tab. */
  async press(name: string, place: Place = this.page): Promise<void> {
    await pressable(name, place).first().click();
  }

  /** The same, once the guide's ring lies on it. */
  async pressRinged(name: string, place: Place = this.page): Promise<void> {
    const ringed = await vi.waitUntil(async () => {
      const ring = await this.page.locator('.guide-ring').boundingBox();
      for (const control of await pressable(name, place).all()) {
        if (surrounds(ring, await control.boundingBox())) return control;
      }
    }, PATIENCE);
    await ringed.click();
  }

  /** Replaces what the field holds. */
  async write(field: string, text: string, place: Place = this.page): Promise<void> {
    await place.getByRole('textbox', { name: field }).click();
    await this.page.keyboard.press('Control+a');
    await this.page.keyboard.type(text);
  }

  async choose(list: string, option: string, place: Place = this.page): Promise<void> {
    await place.getByLabel(list).click();
    await place.getByRole('option', { name: option }).click();
  }

  /** Types a command into a shell that is at its prompt, and waits for what it prints. */
  async run(title: string, command: string, answer: string): Promise<void> {
    const screen = this.terminal(title).locator('.xterm-rows');
    await expect.poll(() => screen.innerText(), PATIENCE).toMatch(/[$#]\s*$/);
    await this.terminal(title).locator('.pane-viewport').click();
    await this.page.keyboard.type(`${command}\n`);
    await expect.poll(() => screen.innerText(), PATIENCE).toContain(answer);
  }
}

const pressable = (name: string, place: Place): Locator =>
  place.getByRole('button', { name }).or(place.getByRole('tab', { name }));

type Box = Awaited<ReturnType<Locator['boundingBox']>>;

/** Closely: a ring around more than the control points at nothing. */
function surrounds(ring: Box, control: Box): boolean {
  if (!ring || !control) return false;
  const gaps = [
    control.x - ring.x,
    control.y - ring.y,
    ring.x + ring.width - control.x - control.width,
    ring.y + ring.height - control.y - control.height,
  ];
  return gaps.every((gap) => gap > -1 && gap < 8);
}
