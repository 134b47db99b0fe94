import { PICKING_MARK } from '../../../shared/inspectorMessages';
import { OPEN_EVENT } from './open';
import { countPresses } from './presses';
import type { Post } from './types';

/**
 * Links, forms and dropped files that would open a new window are stopped before the browser acts, because a
 * window that is closed again flashes. The address goes to the application. A page in a frame may be a stranger's:
 * it opens one for each press of the user.
 */
export function guardLinks(post: Post): void {
  const mayOpen = window.parent === window ? () => true : countPresses();
  const open = (address: string) => {
    if (mayOpen()) post({ newWindow: address });
  };
  const onClick = (event: MouseEvent) => {
    const link = linkOf(event);
    if (!link || !opensNewWindow(event, link.target)) return;
    event.preventDefault();
    if (!document.documentElement.hasAttribute(PICKING_MARK)) open(link.href);
  };
  const onSubmit = (event: SubmitEvent) => {
    const form = event.target;
    const button = event.submitter;
    if (!(form instanceof HTMLFormElement)) return;
    if (staysInWindow(button?.getAttribute('formtarget') ?? form.target)) return;
    event.preventDefault();
    open(absolute(button?.getAttribute('formaction') ?? form.action));
  };
  // Nobody in the page wanted the file: the browser would open it.
  const onFile = (event: DragEvent) => {
    if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
  };
  window.addEventListener(OPEN_EVENT, (event) => {
    if (event instanceof CustomEvent) open(String(event.detail));
  });
  // In the capture phase, so that page code which stops the event cannot keep it from the guard.
  window.addEventListener('click', onClick, true);
  window.addEventListener('auxclick', onClick, true);
  window.addEventListener('submit', onSubmit, true);
  window.addEventListener('dragover', onFile);
  window.addEventListener('drop', onFile);
}

function linkOf(event: MouseEvent): { href: string; target: string } | undefined {
  for (const node of event.composedPath()) {
    if (node instanceof SVGAElement) {
      return { href: absolute(node.href.baseVal), target: node.target.baseVal };
    }
    if ((node instanceof HTMLAnchorElement || node instanceof HTMLAreaElement) && node.href) return node;
  }
}

function opensNewWindow(event: MouseEvent, target: string): boolean {
  if (event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey) return true;
  return event.button === 0 && !staysInWindow(target);
}

function staysInWindow(wanted: string): boolean {
  const target = wanted || document.querySelector('base')?.target || '_self';
  if (['_self', '_top', '_parent'].includes(target.toLowerCase())) return true;
  return document.querySelector(`iframe[name="${CSS.escape(target)}"]`) !== null;
}

function absolute(address: string): string {
  return URL.canParse(address, document.baseURI) ? new URL(address, document.baseURI).href : address;
}
