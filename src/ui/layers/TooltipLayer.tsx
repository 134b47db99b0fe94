import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { placeBeside } from './placeBeside';
import './TooltipLayer.css';

const REST_MS = 500;

interface Shown {
  anchor: HTMLElement;
  text: string;
  shortcut: string | undefined;
}

/** Shows the tooltip of whatever element the pointer rests on. Every page mounts it once. */
export function TooltipLayer() {
  const [shown, setShown] = useState<Shown | null>(null);
  useEffect(() => watchPointer(setShown), []);

  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = box.current;
    if (!shown || !element) return;
    element.showPopover();
    const at = placeBeside(
      shown.anchor.getBoundingClientRect(),
      { width: element.offsetWidth, height: element.offsetHeight },
      { width: window.innerWidth, height: window.innerHeight },
      'center',
    );
    element.style.left = `${at.left}px`;
    element.style.top = `${at.top}px`;
  }, [shown]);

  if (!shown) return null;
  return (
    <div ref={box} key={shown.text} popover="manual" role="tooltip" className="ui-tooltip">
      {shown.text}
      {shown.shortcut && <kbd>{shown.shortcut}</kbd>}
    </div>
  );
}

/** What an element shows in full needs no tooltip that repeats it. */
const saysMore = (element: HTMLElement, text: string) =>
  text !== element.textContent || element.scrollWidth > element.clientWidth;

function watchPointer(show: (shown: Shown | null) => void): () => void {
  let anchor: HTMLElement | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const restOn = (next: HTMLElement | null) => {
    if (next === anchor) return;
    anchor = next;
    clearTimeout(timer);
    show(null);
    if (!next) return;
    timer = setTimeout(() => {
      const { tooltip: text, tooltipKey: shortcut } = next.dataset;
      if (text && next.checkVisibility() && saysMore(next, text)) show({ anchor: next, text, shortcut });
    }, REST_MS);
  };
  const over = (event: Event) => {
    const target = event.target instanceof Element ? event.target : null;
    // An entry of a list is not the choice that it belongs to.
    restOn(target?.closest<HTMLElement>('[data-tooltip], option') ?? null);
  };
  const focus = (event: Event) => {
    if (event.target instanceof Element && event.target.matches(':focus-visible')) over(event);
  };
  // The pointer still rests on the element afterwards, so the tooltip does not come back until it returns.
  const hide = () => {
    clearTimeout(timer);
    show(null);
  };
  const leave = () => restOn(null);

  const listeners: [string, (event: Event) => void][] = [
    ['pointerover', over],
    ['focusin', focus],
    ['focusout', leave],
    ['pointerdown', hide],
    ['keydown', hide],
    ['wheel', hide],
    ['change', hide],
  ];
  for (const [type, listener] of listeners) document.addEventListener(type, listener, true);
  document.documentElement.addEventListener('pointerleave', leave);
  return () => {
    clearTimeout(timer);
    for (const [type, listener] of listeners) document.removeEventListener(type, listener, true);
    document.documentElement.removeEventListener('pointerleave', leave);
  };
}
