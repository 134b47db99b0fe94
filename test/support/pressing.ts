/** In the page: presses what lies at the button's place, again and again, until once after the button has left. */
export async function pressOnAfterItIsGone(button: Element): Promise<void> {
  const { x, y } = button.getBoundingClientRect();
  const press = () =>
    document
      .elementFromPoint(x + 10, y + 10)
      ?.closest('button')
      ?.click();
  while (button.isConnected) {
    press();
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  press();
}
