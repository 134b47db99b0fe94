import { X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useRef } from 'react';
import { say } from '../../shared/language';
import { Part } from '../blocks/Part';
import { classNames } from '../classNames';
import { IconButton } from '../controls/Button';
import './Dialog.css';
import { installDialogLightDismiss } from './dialogLightDismiss';
import { giveFocusBack } from './giveFocusBack';

export interface DialogProps {
  title: ReactNode;
  /** A line under the title. */
  subtitle?: string;
  icon?: ReactNode;
  /** "question" is 520 wide, "form" 760. */
  width?: 'question' | 'form' | number;
  /** Without it the dialog is as high as what it holds. */
  height?: number;
  /** Whatever closes it ends here: Escape, a press outside, its buttons. Mounted is open. */
  onClose: () => void;
  /** While something runs that must not be left, only its end closes the dialog. */
  locked?: boolean;
  /** A press outside does not answer the question. */
  staysOnOutsidePress?: boolean;
  closeLabel?: string;
  closeTestId?: string;
  /** Tags and tools in the title line, before the close button. */
  tools?: ReactNode;
  /** Stands still between title and body, such as tabs. */
  head?: ReactNode;
  /** Buttons; what "cancels" stands left of the primary one. */
  footer?: ReactNode;
  /** At the left end of the footer. */
  footerStart?: ReactNode;
  /** Makes the dialog one form, so that its submit button and Enter call this. */
  onSubmit?: (form: FormData) => void;
  className?: string;
  id?: string;
  testId?: string;
  children: ReactNode;
}

/**
 * A modal dialog. The focus starts on the element marked `data-autofocus`, else on the first control of the
 * body, else on the first button of the footer.
 */
export function Dialog(props: DialogProps) {
  const { title, icon, width = 'question', onClose, tools, head, footer, footerStart, onSubmit } = props;
  const { locked = false, closeLabel = say('Close') } = props;
  const dialog = useRef<HTMLDialogElement>(null);
  const titleId = useId();
  useLayoutEffect(() => {
    const element = dialog.current;
    if (!element) return;
    const removeLightDismiss = installDialogLightDismiss(element);
    const stopGivingBack = giveFocusBack(element);
    const opener = document.activeElement;
    element.showModal();
    firstControl(element)?.focus();
    return () => {
      removeLightDismiss();
      stopGivingBack();
      // Closing gives the focus back to what opened it; taking it out of the page would not.
      element.close();
      // The browser leaves out the frame of another site, such as the hub page.
      if (opener instanceof HTMLIFrameElement) opener.focus();
    };
  }, []);

  const content = (
    <>
      <header className="ui-dialog-title">
        {icon}
        <h2 id={titleId}>
          {title}
          {props.subtitle && <small>{props.subtitle}</small>}
        </h2>
        {tools}
        <IconButton
          label={closeLabel}
          icon={<X />}
          data-testid={props.closeTestId}
          disabled={locked}
          onClick={() => dialog.current?.close()}
        />
      </header>
      <Part>{head}</Part>
      <div className="ui-dialog-body">
        <Part>{props.children}</Part>
      </div>
      {(footer || footerStart) && (
        <footer className="ui-dialog-footer">
          {footerStart}
          <span className="ui-dialog-space" />
          {footer}
        </footer>
      )}
    </>
  );
  return (
    <dialog
      ref={dialog}
      id={props.id}
      closedby={locked ? 'none' : props.staysOnOutsidePress ? 'closerequest' : 'any'}
      aria-labelledby={titleId}
      data-testid={props.testId}
      className={classNames('ui-dialog', width === 'question' && 'ui-dialog--question', props.className)}
      style={{ width: typeof width === 'number' ? width : WIDTHS[width], height: props.height }}
      onCancel={(event) => {
        if (locked) event.preventDefault();
      }}
      onClose={(event) => {
        if (event.target === dialog.current) onClose();
      }}
      onKeyDown={(event) => {
        // The Escape that ends a composition is meant for the text.
        if (event.key === 'Escape' && event.nativeEvent.isComposing) event.preventDefault();
      }}
    >
      {onSubmit ? (
        <form
          className="ui-dialog-frame"
          onKeyDown={submitFromClosedList}
          onSubmit={(event) => {
            event.preventDefault();
            onSubmit(new FormData(event.currentTarget));
          }}
        >
          {content}
        </form>
      ) : (
        <div className="ui-dialog-frame">{content}</div>
      )}
    </dialog>
  );
}

/** Enter means the same on a list as in a text field; the browser would open the list, as Space and the arrows do. */
function submitFromClosedList(event: KeyboardEvent<HTMLFormElement>) {
  // In an open list the focus is on one of its options.
  if (event.key !== 'Enter' || !(event.target instanceof HTMLSelectElement)) return;
  event.preventDefault();
  event.currentTarget.querySelector<HTMLButtonElement>('[type="submit"]')?.click();
}

const WIDTHS = { question: 520, form: 760 };

const CONTROLS = ['input', 'select', 'textarea', 'button', '[tabindex="0"]', 'a[href]'];

function firstControl(dialog: HTMLDialogElement): HTMLElement | null {
  const marked = dialog.querySelector<HTMLElement>('[data-autofocus]');
  const within = (part: string) =>
    dialog.querySelector<HTMLElement>(CONTROLS.map((control) => `${part} ${control}:not(:disabled)`).join());
  return marked ?? within('.ui-dialog-body') ?? within('.ui-dialog-footer');
}
