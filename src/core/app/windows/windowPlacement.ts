import type { Bounds, Screen } from '../../desktop/types';

export const MIN_WINDOW_SIZE = { width: 1024, height: 640 };
const DEFAULT_SIZE = { width: 1520, height: 940 };
const MARGIN = 48;
const CASCADE_STEP = 32;

/** Where a new window opens: beside the window that is already open, else in the middle of the screen. */
export function placeWindow(screens: Screen[], openWindow?: Bounds): Partial<Bounds> {
  const screen = screens.find((candidate) => openWindow && contains(candidate.bounds, openWindow));
  const area = (screen ?? screens.find(({ primary }) => primary) ?? screens[0])?.workArea;
  if (!area) {
    const beside = openWindow && { x: openWindow.x + CASCADE_STEP, y: openWindow.y + CASCADE_STEP };
    return { ...DEFAULT_SIZE, ...beside };
  }
  const width = Math.max(MIN_WINDOW_SIZE.width, Math.min(DEFAULT_SIZE.width, area.width - MARGIN));
  const height = Math.max(MIN_WINDOW_SIZE.height, Math.min(DEFAULT_SIZE.height, area.height - MARGIN));
  const room = { x: Math.max(0, area.width - width), y: Math.max(0, area.height - height) };
  return {
    x: openWindow ? Math.min(openWindow.x + CASCADE_STEP, area.x + room.x) : area.x + Math.round(room.x / 2),
    y: openWindow ? Math.min(openWindow.y + CASCADE_STEP, area.y + room.y) : area.y + Math.round(room.y / 2),
    width,
    height,
  };
}

function contains(screen: Bounds, window: Bounds): boolean {
  const x = window.x + window.width / 2;
  const y = window.y + window.height / 2;
  return x >= screen.x && x < screen.x + screen.width && y >= screen.y && y < screen.y + screen.height;
}
