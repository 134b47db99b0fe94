import { type ReactNode, useEffectEvent, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { findTopmostOpenModalDialog, matchesIfKnown, onDialogChange } from './modalStack';
import './pointing.css';

const HOSTS = {
  highlight: {
    class: 'guide-highlight-portal-host',
    'data-top-layer-guide': 'true',
    'data-top-layer-highlight-host': 'true',
  },
  chat: { class: 'guide-chat-portal-host', 'data-top-layer-guide-host': 'true' },
};

/** The layer has its place: in this modal dialog, or in the page. `hasChanged` tells that it lay elsewhere before. */
type OnPlaced = (modal: HTMLDialogElement | null, hasChanged: boolean) => void;

interface TopLayerProps {
  kind: keyof typeof HOSTS;
  onPlaced?: OnPlaced;
  /** One element with `popover="manual"` and `data-top-layer-guide="true"`. */
  children: ReactNode;
}

/**
 * Keeps a layer of the guide in sight and in reach while it is mounted. Only what lies inside the topmost modal
 * dialog takes input, so the layer's host wanders there; React owns only what is inside the host.
 */
export function TopLayer({ kind, onPlaced, children }: TopLayerProps) {
  const [host] = useState(() => {
    const element = document.createElement('div');
    for (const [name, value] of Object.entries(HOSTS[kind])) element.setAttribute(name, value);
    return element;
  });
  return (
    <>
      {/* First, so that the layer is shown by the time that its own effects measure or focus it. */}
      <KeptOnTop host={host} onPlaced={onPlaced} />
      {createPortal(children, host)}
    </>
  );
}

function KeptOnTop({ host, onPlaced }: { host: HTMLElement; onPlaced?: OnPlaced }) {
  const tell = useEffectEvent<OnPlaced>((modal, hasChanged) => onPlaced?.(modal, hasChanged));
  useLayoutEffect(() => keepOnTop(host, tell), [host]);
  return null;
}

function keepOnTop(host: HTMLElement, onPlaced: OnPlaced): () => void {
  const end = new AbortController();
  // A dialog that is taken out of the page takes the host along.
  const holders = new MutationObserver(() => host.isConnected || sync());
  let modal: HTMLDialogElement | null | undefined;

  function sync(): void {
    const topmost = findTopmostOpenModalDialog();
    const hasChanged = modal !== undefined && topmost !== modal;
    modal = topmost;
    const hasMoved = reparentPreservingTopLayer(topmost ?? document.body, host);
    holders.disconnect();
    for (let holder = host.parentElement; holder; holder = holder.parentElement) {
      holders.observe(holder, { childList: true });
    }
    promotePopoverToTop(host.firstElementChild, hasChanged || hasMoved);
    onPlaced(topmost, hasChanged);
  }

  /** Leaving before the dialog goes keeps what a removal would lose, such as how far the chat is scrolled. */
  function leaveClosingDialog({ target, newState }: ToggleEvent): void {
    if (target === modal && newState === 'closed') reparentPreservingTopLayer(document.body, host);
  }

  sync();
  const frame = requestAnimationFrame(sync);
  onDialogChange(sync, end.signal);
  document.body.addEventListener('beforetoggle', leaveClosingDialog, { capture: true, signal: end.signal });
  return () => {
    end.abort();
    cancelAnimationFrame(frame);
    holders.disconnect();
    host.remove();
  };
}

/** False when the node is there already. */
function reparentPreservingTopLayer(parent: Element, node: Element): boolean {
  if (node.parentNode === parent) return false;
  try {
    parent.moveBefore(node, null);
  } catch {
    // The browser has no such move, or the node is not in the page.
    parent.append(node);
  }
  return true;
}

/** What was shown last lies on top. */
function promotePopoverToTop(layer: Element | null, force: boolean): void {
  if (!(layer instanceof HTMLElement)) return;
  const isShown = matchesIfKnown(layer, ':popover-open');
  if (isShown && !force) return;
  // A dialog element takes the focus whenever it is shown, unless nothing in it can have it.
  layer.inert = true;
  try {
    if (isShown) layer.hidePopover();
    layer.showPopover();
  } catch {
    // Without popovers the layer relies on its stacking order.
  }
  layer.inert = false;
}
