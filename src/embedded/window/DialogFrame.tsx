import { observer } from "mobx-react-lite";
import {
  createContext,
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { isFocusLost, preserveFocusVisibility } from "../../shared/ui/focus.ts";
import { MIN_TIME_TO_NOTICE_MS } from "../../shared/ui/input/keys.ts";
import { Messages } from "../../shared/ui/Messages.ts";
import { useRestoreLostFocus } from "../../shared/ui/useRestoreLostFocus.ts";
import { useUnloadWarning } from "../../shared/ui/useUnloadWarning.ts";
import { Button } from "../controls/Button.tsx";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogExchange } from "./DialogExchange.ts";
import { FailureMessage } from "./FailureMessage.tsx";
import { MessageBox } from "./MessageBox.tsx";
import { WindowStateContext } from "./useViewKey.ts";
import "./dialog-frame.css";

type Props = {
  className: string;
  /**
   * The start of the class names of the dialog's parts. For example, "diagnostics-dialog" leads to
   * "diagnostics-dialog-body".
   */
  classPrefix: string;
  title: string;
  /** False for small dialogs with a single field that explains itself. */
  hasHeader?: boolean;
  /** Reads and saves the dialog's data. Without it, set `isLoading`, `message` and `onRetry` instead. */
  exchange?: DialogExchange;
  /** While this is true, the user can't change anything in the dialog. */
  isLoading?: boolean;
  /** The reason for the last failure, which is shown above the buttons. */
  message?: string | undefined;
  /** Called when the user clicks "Try Again". */
  onRetry?: (() => void) | undefined;
  /** The buttons: first the one that confirms, then the `CancelButton`. A list of choices has none. */
  footer?: ReactNode;
  /**
   * Called when the user presses Enter outside of an open list. Undefined while there is nothing to confirm.
   */
  onConfirm?: (() => void) | undefined;
  /** Closes the window that the host page has put around the dialog, without asking the user. */
  onClose: () => void;
  /**
   * Everything that the user can enter, as one value, for example a list of the state's fields. After a
   * change, the user is asked before it is lost: by Escape, by the `CancelButton`, or when the page is
   * closed.
   */
  draft?: unknown;
  children: ReactNode;
};

const DialogContext = createContext({
  requestClose: () => {},
  confirm: () => {},
  /** Asks the user a question, which may contain simple markup. Returns true only for "Yes". */
  ask: async (_question: string) => false,
});

/**
 * Returns functions with which the content of a dialog can close it, confirm it or ask the user. For example,
 * a double click can also confirm.
 */
export const useDialog = () => useContext(DialogContext);

/**
 * The frame of all dialogs in windows of the host page. The page moves the window when its header is dragged.
 * The keyboard focus stays in the dialog, and the user is asked before unsaved work is lost.
 */
export const DialogFrame = observer(function DialogFrame(props: Props) {
  const { className, classPrefix, title, hasHeader = true, footer, children, draft } = props;
  const { onConfirm, onClose } = props;
  const [emptyExchange] = useState(() => new DialogExchange());
  const { exchange = emptyExchange } = props;
  const { isLoading = exchange.isLoading, message = exchange.message } = props;
  const { onRetry = exchange.canRetry ? exchange.load : undefined } = props;
  const texts = useEmbeddedTexts();
  const dialog = useRef<HTMLElement>(null);
  const body = useRef<HTMLFormElement>(null);
  const [messages] = useState(() => new Messages(() => texts));
  const { unsavedInput } = exchange;
  const windowState = useContext(WindowStateContext);
  useLayoutEffect(() => {
    unsavedInput.draft = draft;
  });
  useUnloadWarning(() => unsavedInput.hasChanges);
  useRestoreLostFocus(dialog);
  useEffect(() => {
    const previousFocus = document.activeElement;
    const focusVisible = previousFocus?.matches(":focus-visible") ?? false;
    const { current } = dialog;
    preserveFocusVisibility(() => current?.focus());
    return () => {
      // Don't take the focus from another dialog that has opened meanwhile.
      const { activeElement, body: pageBody } = document;
      const mayMoveFocus = activeElement === pageBody || current?.contains(activeElement);
      // Without `focusVisible`, Safari would show the focus ring even after a tap.
      if (mayMoveFocus && previousFocus instanceof HTMLElement) {
        previousFocus.focus({ focusVisible, preventScroll: true });
      }
    };
  }, []);
  useEffect(() => {
    // Loading may have added the first field, so focus it now, unless the user is already working in the
    // dialog or elsewhere.
    const isHere = isFocusLost() || dialog.current?.contains(document.activeElement);
    if (!isLoading && !unsavedInput.isTrackingChanges && isHere) focusFirstField(body.current);
  }, [isLoading, unsavedInput]);
  useEffect(() => {
    if (windowState) windowState.exchange = exchange;
    return exchange.open();
  }, [exchange, windowState]);

  const confirm = () => {
    if (!isLoading) onConfirm?.();
  };
  const requestClose = async () => {
    // A running save continues after the dialog is closed, so its changes aren't lost.
    if (!exchange.isSaving && unsavedInput.hasChanges) {
      if (!(await messages.confirmDiscard())) return;
      // The host page may only hide its window, so the changes must be dropped here.
      unsavedInput.reset();
    }
    exchange.closeDialog(onClose);
  };
  const ask = (question: string) => messages.confirm("", question);
  const retry = () => {
    unsavedInput.reset();
    dialog.current?.focus();
    void onRetry?.();
  };
  const lastIgnoredKeyTime = useRef(Number.NEGATIVE_INFINITY);
  /**
   * Whether this key must not confirm the dialog. While the dialog is loading, typed letters are ignored. An
   * Enter that follows them at once is ignored, too.
   */
  const isKeyIgnored = ({ key, timeStamp }: KeyboardEvent) => {
    const isStillTyping = timeStamp - lastIgnoredKeyTime.current < MIN_TIME_TO_NOTICE_MS;
    const isIgnored = isStillTyping || (isLoading && key.length === 1);
    if (isIgnored) lastIgnoredKeyTime.current = timeStamp;
    return isIgnored;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const isForNothing = isKeyIgnored(event);
    // While a question is open, its message box handles the keys. The page's window must not get them either.
    if (messages.box) return event.stopPropagation();
    if (isHandled(event)) return;
    if (event.key === "Escape") {
      event.stopPropagation();
      // Otherwise, the same key press would close the question about unsaved changes at once.
      event.preventDefault();
      void requestClose();
    }
    if (event.key === "Enter" && !handlesEnterItself(event) && !isForNothing) confirm();
  };

  return (
    <DialogContext value={{ requestClose, confirm, ask }}>
      <section
        ref={dialog}
        className={classNames("embedded-dialog", className)}
        aria-label={title}
        tabIndex={-1}
        onKeyDown={onKeyDown}
      >
        {hasHeader && (
          <header className={classNames(`${classPrefix}-header`, "drag-delegate")}>{title}</header>
        )}
        {/* In a form of its own, radio buttons are separate from those of the page with the same name. The
            page may also have a form around the dialog, which Enter would submit. */}
        <form
          ref={body}
          noValidate
          className={classNames("embedded-body", `${classPrefix}-body`)}
          inert={isLoading}
          onKeyDownCapture={unsavedInput.startTracking}
          onPointerDownCapture={unsavedInput.startTracking}
          onSubmit={preventDefault}
        >
          {children}
        </form>
        <FailureMessage message={message} onRetry={onRetry && retry} />
        {footer && (
          <footer className={classNames("embedded-footer", `${classPrefix}-footer`)}>
            {footer}
          </footer>
        )}
        <LoadingMask isShown={isLoading} />
        <MessageBox messages={messages} />
      </section>
    </DialogContext>
  );
});

function preventDefault(event: SyntheticEvent): void {
  event.preventDefault();
}

type CancelButtonProps = { className?: string | undefined; text?: string };

/** Closes the dialog, as Escape does. Its text is "Cancel" by default. */
export function CancelButton({ className, text }: CancelButtonProps) {
  const texts = useEmbeddedTexts();
  const { requestClose } = useDialog();
  return (
    <Button
      ui="grey"
      className={className}
      text={text ?? texts.IDS_BTN_CANCEL_C}
      handler={requestClose}
    />
  );
}

const FIELDS =
  ":is(input:not([hidden], [type='radio']:not(:checked)), select, textarea, [contenteditable='true']):not(:disabled)";

/**
 * Focuses the first field or, without fields, the first button. Otherwise, it focuses the dialog, so that it
 * gets the keys.
 */
function focusFirstField(body: HTMLElement | null): void {
  const first = body?.querySelector<HTMLElement>(FIELDS) ?? body?.querySelector("button:enabled");
  const target = first ?? body?.parentElement;
  if (target instanceof HTMLElement) preserveFocusVisibility(() => target.focus());
}

/**
 * Whether a list has already handled the key. A closed list marks Escape as handled although it does nothing
 * with it.
 */
function isHandled({ defaultPrevented, key, target }: KeyboardEvent): boolean {
  const isClosedList = target instanceof Element && target.ariaExpanded === "false";
  return defaultPrevented && !(key === "Escape" && isClosedList);
}

/**
 * Whether Enter has its own meaning in this element. It presses a button, and starts a new line in a long
 * text.
 */
function handlesEnterItself({ target }: KeyboardEvent): boolean {
  // In an open list, Enter selects an option. Without any matching options, it does nothing.
  if (target instanceof Element && target.ariaExpanded === "true") return true;
  if (target instanceof HTMLButtonElement || target instanceof HTMLTextAreaElement) return true;
  // An element with a shadow tree is an editor, which has its own keys.
  return target instanceof HTMLElement && (target.isContentEditable || target.shadowRoot !== null);
}
