import type { Box } from '../layers/placeBeside';

/** The part of an element that is not scrolled out of what holds it. Its size is zero or less when there is none. */
export function visibleBoxOf(element: Element): Box {
  let box: Box = element.getBoundingClientRect();
  let part = element;
  // What is fixed, such as a dialog or a menu, has left its holders.
  while (part.parentElement && getComputedStyle(part).position !== 'fixed') {
    part = part.parentElement;
    if (getComputedStyle(part).overflow !== 'visible') box = overlap(box, part.getBoundingClientRect());
  }
  return overlap(box, { left: 0, top: 0, width: innerWidth, height: innerHeight });
}

function overlap(one: Box, other: Box): Box {
  const left = Math.max(one.left, other.left);
  const top = Math.max(one.top, other.top);
  const right = Math.min(one.left + one.width, other.left + other.width);
  const bottom = Math.min(one.top + one.height, other.top + other.height);
  return { left, top, width: right - left, height: bottom - top };
}
