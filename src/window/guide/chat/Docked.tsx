/*
 * Places the chat's panel in the top layer and keeps it level with an empty spacer in the page.
 * The spacer is measured when its size changes, and the result reaches the stylesheet as two
 * custom properties on the panel. While mounted, it also marks the body with a class.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { t } from '../../../shared/language';
import { TopLayer } from '../pointing/TopLayer';

/**
 * The chat's place: a column beside the workspace, or beside a modal dialog. It lies in the top layer, so an empty
 * element keeps its room in the page.
 */
export function Docked({ children }: { children: ReactNode }) {
  const spacer = useRef<HTMLDivElement>(null);
  const panel = useRef<HTMLDialogElement>(null);
  const [isOverModal, setOverModal] = useState(false);

  useLayoutEffect(() => {
    const room = spacer.current;
    if (!room) return;
    const syncDockBounds = () => {
      // Both values are distances from the window's edges and never negative. In a window 900
      // high, a spacer ending at 860 gives a bottom of 40px.
      const { top, bottom } = room.getBoundingClientRect();
      panel.current?.style.setProperty('--guide-dock-top', `${Math.max(0, Math.round(top))}px`);
      panel.current?.style.setProperty(
        '--guide-dock-bottom',
        `${Math.max(0, Math.round(innerHeight - bottom))}px`,
      );
    };
    // Observing also reports once at the start, which sets the first bounds.
    const observer = new ResizeObserver(syncDockBounds);
    observer.observe(room);
    document.body.classList.add('guide-panel-open');
    return () => {
      observer.disconnect();
      document.body.classList.remove('guide-panel-open');
    };
  }, []);

  return (
    <>
      <div ref={spacer} className="guide-chat-spacer" />
      <TopLayer kind="chat" onPlaced={(modal) => setOverModal(modal !== null)}>
        <dialog
          ref={panel}
          id="pelmGuidePanel"
          popover="manual"
          className="guide-chat"
          aria-label={t('guides.chat.title')}
          data-top-layer-guide="true"
          data-over-modal={isOverModal}
          data-testid="guide-chat-panel"
        >
          {children}
        </dialog>
      </TopLayer>
    </>
  );
}
