/** An element with properties and children, for the few things that the layer draws. */
export function element<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Partial<HTMLElementTagNameMap[K]>,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[K] {
  const made = Object.assign(document.createElement(tag), properties);
  made.append(...children);
  return made;
}

let open: Overlay | undefined;

/** True when something of the layer is open that has a use for the key: the page must not see it then. */
export function overlayTakesKey(event: KeyboardEvent): boolean {
  // Also the key that closes it.
  return open?.onKey(event) ?? false;
}

/**
 * Above everything in the page, which sees no more of it than an empty element. The focus goes back where it was
 * when it closes.
 */
export class Overlay {
  #host: HTMLElement | undefined;
  #focusBefore: Element | null = null;

  /** `onKey` answers false for a key that is the page's. */
  constructor(readonly onKey: (event: KeyboardEvent) => boolean) {}

  get isOpen(): boolean {
    return this.#host !== undefined;
  }

  show(style: string, ...content: Node[]): void {
    if (!this.#host) this.#focusBefore = document.activeElement;
    this.#host?.remove();
    this.#host = element('div', { popover: 'manual' });
    this.#host.style.cssText = HOST_LOOK;
    // Only the page may have a font for its language.
    if (document.body) this.#host.style.fontFamily = getComputedStyle(document.body).fontFamily;
    const root = this.#host.attachShadow({ mode: 'closed' });
    root.append(element('style', { textContent: LOOK + style }), ...content);
    document.documentElement.append(this.#host);
    this.#host.showPopover();
    open = this;
  }

  close(): void {
    if (!this.#host) return;
    this.#host.remove();
    this.#host = undefined;
    open = undefined;
    if (this.#focusBefore instanceof HTMLElement) this.#focusBefore.focus({ preventScroll: true });
  }
}

/** None of the page's own look, but light or dark as the page is, and in its font. */
const HOST_LOOK = `
  all: initial; position: fixed; inset: 0; border: 0; background: none;
  color-scheme: inherit; font: 13px/1.4 system-ui, sans-serif;
`;

const LOOK = `
  * { box-sizing: border-box; }
  button {
    font: inherit; color: inherit; background: none; border: 0; border-radius: 5px;
    padding: 4px 10px; text-align: start; white-space: nowrap;
  }
  button:disabled { opacity: 0.45; }
  .panel {
    color: light-dark(#1d1f23, #eceef1); background: light-dark(#fff, #25282d);
    border: 1px solid light-dark(#d9dce1, #3d4148); border-radius: 8px;
    box-shadow: 0 8px 28px rgb(0 0 0 / 22%);
  }
  button:enabled:is(:hover, :focus-visible, [aria-expanded=true]) {
    background: light-dark(#e9edf5, #3a3f48); outline: none;
  }
`;
