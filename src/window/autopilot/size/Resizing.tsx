/*
 * Lets the user resize the Autopilot dialog, either by steps from a menu or by dragging its edges
 * and corners. Both ways measure the dialog in the page, compute a clamped size and put it in
 * `dialogSizeAtom`. A finished choice is also saved through `useChosenSize`, whereas the steps of
 * a drag and the refit to the window change only the atom. A null size stands for the usual one
 * and removes the saved value.
 */
import { useSetAtom } from 'jotai';
import { Maximize2, Minus, Plus } from 'lucide-react';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { t } from '../../../shared/language';
import { Button, IconButton, Popover } from '../../../ui';
import { clampDialogSize, dialogSizeAtom, draggedSize, type Size, saveDialogSize } from './dialogSize';

const DIALOG_RESIZE_STEP = 40;
const RESIZE_HANDLES = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'];

/** The way to another size without dragging. */
export function ResizeMenu() {
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const choose = useChosenSize();
  const resizeDialogBy = (dimension: keyof Size, amount: number) => {
    // Measured rather than read from the atom, which is null as long as the usual size applies.
    const size = sizeOfDialog(button.current);
    choose(clampDialogSize({ ...size, [dimension]: size[dimension] + amount }));
  };
  return (
    <>
      <Button
        ref={button}
        look="plain"
        size="small"
        icon={<Maximize2 />}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        onKeyDown={(event) => {
          if (!isOpen || event.key !== 'Escape') return;
          // Else it would close the dialog.
          event.preventDefault();
          setOpen(false);
        }}
      >
        {t('autopilot.resize.title')}
      </Button>
      {isOpen && (
        <Popover anchor={button} align="end" className="autopilot-resize-menu" onClose={() => setOpen(false)}>
          {(['width', 'height'] as const).map((dimension) => (
            <div key={dimension} className="autopilot-line">
              <span className="autopilot-grow">{t(`autopilot.resize.${dimension}`)}</span>
              <IconButton
                label={t(`autopilot.resize.decrease.${dimension}`)}
                icon={<Minus />}
                onClick={() => resizeDialogBy(dimension, -DIALOG_RESIZE_STEP)}
              />
              <IconButton
                label={t(`autopilot.resize.increase.${dimension}`)}
                icon={<Plus />}
                onClick={() => resizeDialogBy(dimension, DIALOG_RESIZE_STEP)}
              />
            </div>
          ))}
          <Button size="small" onClick={() => choose(null)}>
            {t('autopilot.resize.reset')}
          </Button>
        </Popover>
      )}
    </>
  );
}

/** The edges and corners of the dialog, to be dragged. */
export function ResizeHandles() {
  const setSize = useSetAtom(dialogSizeAtom);
  const choose = useChosenSize();
  // Null when no drag is under way. It is a ref because moves need the current value at once and
  // its change need not draw anything.
  const drag = useRef<{ x: number; y: number; start: Size; latest: Size } | null>(null);
  useEffect(() => {
    // A null size stays null. The fitted size is not saved, so a window made small for a while
    // does not overwrite the stored choice.
    const refit = () => setSize((size) => size && clampDialogSize(size));
    refit();
    window.addEventListener('resize', refit);
    return () => window.removeEventListener('resize', refit);
  }, [setSize]);

  const begin = (event: PointerEvent) => {
    if (event.button !== 0) return;
    // Else the drag would select text.
    event.preventDefault();
    // Keeps move and release events coming to this handle after the pointer has left its narrow
    // area.
    event.currentTarget.setPointerCapture(event.pointerId);
    const start = clampDialogSize(sizeOfDialog(event.currentTarget));
    drag.current = { x: event.clientX, y: event.clientY, start, latest: start };
    setSize(start);
  };
  const move = (event: PointerEvent, handle: string) => {
    if (!drag.current) return;
    const { x, y, start } = drag.current;
    // Counted from the start of the drag, not from the last step, so that clamped or rounded steps
    // do not add up. Pulling "e" 30 px to the right turns a width of 800 into 860 if the window
    // has room; the same move on "w" gives 740.
    drag.current.latest = draggedSize(start, handle, event.clientX - x, event.clientY - y);
    setSize(drag.current.latest);
  };
  // A cancelled drag keeps its last size just as a released one does. For a double click the
  // presses save a size first, and the reset to null comes after them and wins.
  const end = () => {
    if (drag.current) choose(drag.current.latest);
    drag.current = null;
  };
  return RESIZE_HANDLES.map((handle) => (
    <div
      key={handle}
      aria-hidden="true"
      className="autopilot-handle"
      data-handle={handle}
      style={{ cursor: `${handle}-resize` }}
      onPointerDown={begin}
      onPointerMove={(event) => move(event, handle)}
      onPointerUp={end}
      onPointerCancel={end}
      onDoubleClick={() => choose(null)}
    />
  ));
}

function useChosenSize() {
  const setSize = useSetAtom(dialogSizeAtom);
  return (size: Size | null) => {
    setSize(size);
    saveDialogSize(size);
  };
}

/**
 * Works for any element inside the dialog; without an enclosing dialog both lengths are 0, which
 * `clampDialogSize` raises to the minimum.
 */
function sizeOfDialog(part: Element | null): Size {
  const dialog = part?.closest('dialog');
  return { width: dialog?.offsetWidth ?? 0, height: dialog?.offsetHeight ?? 0 };
}
