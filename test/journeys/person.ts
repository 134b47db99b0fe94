import type { FrameLocator, Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { PATIENCE } from '../shell/application';

type Place = Page | Locator | FrameLocator;

/** Somebody at a window, who has a pointer and keys, and knows only what the screen shows. */
export class Person {
  constructor(readonly page: Page) {
    page.setDefaultTimeout(PATIENCE.timeout);
  }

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
    await place.getByRole('button', { name }).or(place.getByRole('tab', { name })).first().click();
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
