import { atom } from 'jotai';
import { isPlainObject } from '../../../shared/settings/plainObjects';

export interface Size {
  width: number;
  height: number;
}

const DIALOG_SIZE_STORAGE_KEY = 'kest.autopilot.dialogSize';
const DIALOG_MIN_WIDTH = 520;
const DIALOG_MIN_HEIGHT = 380;
const DIALOG_VIEWPORT_MARGIN = 24;

export const DEFAULT_SIZE: Size = { width: 1060, height: 820 };

/** The size that the user has chosen; null for the usual one. */
export const dialogSizeAtom = atom(loadSavedDialogSize());

export function clampDialogSize({ width, height }: Size): Size {
  return {
    width: within(width, DIALOG_MIN_WIDTH, Math.max(320, innerWidth - DIALOG_VIEWPORT_MARGIN)),
    height: within(height, DIALOG_MIN_HEIGHT, Math.max(260, innerHeight - DIALOG_VIEWPORT_MARGIN)),
  };
}

function within(value: number, least: number, most: number): number {
  return Math.round(Math.min(most, Math.max(least, value)));
}

/** The dialog stays in the middle, so it grows by twice the way of the edge that is dragged. */
export function draggedSize(start: Size, handle: string, dx: number, dy: number): Size {
  const direction = (grows: string, shrinks: string) =>
    Number(handle.includes(grows)) - Number(handle.includes(shrinks));
  return clampDialogSize({
    width: start.width + 2 * dx * direction('e', 'w'),
    height: start.height + 2 * dy * direction('s', 'n'),
  });
}

export function saveDialogSize(size: Size | null): void {
  try {
    if (size) localStorage.setItem(DIALOG_SIZE_STORAGE_KEY, JSON.stringify(size));
    else localStorage.removeItem(DIALOG_SIZE_STORAGE_KEY);
  } catch {
    // It then holds until the page is loaded again.
  }
}

function loadSavedDialogSize(): Size | null {
  try {
    const saved: unknown = JSON.parse(localStorage.getItem(DIALOG_SIZE_STORAGE_KEY) ?? 'null');
    if (!isPlainObject(saved)) return null;
    const { width, height } = saved;
    return isLength(width) && isLength(height) ? clampDialogSize({ width, height }) : null;
  } catch {
    return null;
  }
}

function isLength(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0;
}
