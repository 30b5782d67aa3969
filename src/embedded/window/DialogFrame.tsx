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
import { isFocusLost, keepFocusVisibility } from "../../shared/ui/focus.ts";
import { LOOK_UP_MS } from "../../shared/ui/input/keys.ts";
import { Messages } from "../../shared/ui/Messages.ts";
import { useFocusRecovery } from "../../shared/ui/useFocusRecovery.ts";
import { useUnloadWarning } from "../../shared/ui/useUnloadWarning.ts";
import { Button } from "../controls/Button.tsx";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { Exchange } from "./Exchange.ts";
import { FailureMessage } from "./FailureMessage.tsx";
import { MessageBox } from "./MessageBox.tsx";
import { WorkContext } from "./subject.ts";
import "./dialog-frame.css";

type Props = {
  className: string;
  /**
   * The start of the class names of the dialog's parts. For example, "diagnostics-dialog" leads to
   * "diagnostics-dialog-body".
   */
  part: string;
  title: string;
  /** False for small dialogs with a single field that explains itself. */
  hasHeader?: boolean;
  /** Reads and saves the dialog's data. Without it, set `isLoading`, `message` and `onRetry` instead. */
  exchange?: Exchange;
  /** While this is true, the user can't change anything in the dialog. */
  isLoading?: boolean;
  /** The reason for the last failure, which is shown above the buttons. */
  message?: string | undefined;
  /** Called when the user wants to repeat what has failed. */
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
  leave: () => {},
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
  const { className, part, title, hasHeader = true, footer, children, draft } = props;
  const { onConfirm, onClose } = props;
  const [none] = useState(() => new Exchange());
  const { exchange = none } = props;
  const { isLoading = exchange.isLoading, message = exchange.message } = props;
  const { onRetry = exchange.canRetry ? exchange.load : undefined } = props;
  const texts = useEmbeddedTexts();
  const dialog = useRef<HTMLElement>(null);
  const body = useRef<HTMLFormElement>(null);
  const [messages] = useState(() => new Messages(() => texts));
  const { work } = exchange;
  const around = useContext(WorkContext);
  useLayoutEffect(() => {
    work.draft = draft;
  });
  useUnloadWarning(() => work.hasChanges);
  useFocusRecovery(dialog);
  useEffect(() => {
    const before = document.activeElement;
    const focusVisible = before?.matches(":focus-visible") ?? false;
    const { current } = dialog;
    keepFocusVisibility(() => current?.focus());
    return () => {
      // Don't take the focus from another dialog that has opened meanwhile.
      const { activeElement, body: nowhere } = document;
      const isFree = activeElement === nowhere || current?.contains(activeElement);
      // Otherwise, Safari would show the focus ring even after a tap.
      if (isFree && before instanceof HTMLElement) {
        before.focus({ focusVisible, preventScroll: true });
      }
    };
  }, []);
  useEffect(() => {
    // Loading may have added the first field, so focus it now, unless the user is already working in the
    // dialog or elsewhere.
    const isHere = isFocusLost() || dialog.current?.contains(document.activeElement);
    if (!isLoading && !work.hasBegun && isHere) focusFirst(body.current);
  }, [isLoading, work]);
  useEffect(() => {
    if (around) around.exchange = exchange;
    return exchange.open();
  }, [exchange, around]);

  const confirm = () => {
    if (!isLoading) onConfirm?.();
  };
  const leave = async () => {
    // A running save continues after the dialog is closed, so its changes aren't lost.
    if (!exchange.isSaving && work.hasChanges) {
      if (!(await messages.askToDiscard())) return;
      // The host page may only hide its window, so the changes must be dropped here.
      work.reset();
    }
    exchange.leave(onClose);
  };
  const ask = (question: string) => messages.confirm("", question);
  const retry = () => {
    work.reset();
    dialog.current?.focus();
    void onRetry?.();
  };
  const missedAt = useRef(Number.NEGATIVE_INFINITY);
  /**
   * Whether the key must not confirm the dialog. Keys that are typed while the dialog is loading have no
   * effect, so an Enter right after them is ignored, too. This applies even if the last letters have reached
   * a field.
   */
  const isMissed = ({ key, timeStamp }: KeyboardEvent) => {
    const goesOn = timeStamp - missedAt.current < LOOK_UP_MS;
    const isForNothing = goesOn || (isLoading && key.length === 1);
    if (isForNothing) missedAt.current = timeStamp;
    return isForNothing;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const isForNothing = isMissed(event);
    // While a question is open, its message box handles the keys. The page's window must not get them either.
    if (messages.box) return event.stopPropagation();
    if (isHandled(event)) return;
    if (event.key === "Escape") {
      event.stopPropagation();
      // Otherwise, the same key press would close the question at once.
      event.preventDefault();
      void leave();
    }
    if (event.key === "Enter" && !needsEnter(event) && !isForNothing) confirm();
  };

  return (
    <DialogContext value={{ leave, confirm, ask }}>
      <section
        ref={dialog}
        className={classNames("embedded-dialog", className)}
        aria-label={title}
        tabIndex={-1}
        onKeyDown={onKeyDown}
      >
        {hasHeader && (
          <header className={classNames(`${part}-header`, "drag-delegate")}>{title}</header>
        )}
        {/* In a form of its own, radio buttons are separate from those of the page with the same name. The
            page may also have a form around the dialog, which Enter would submit. */}
        <form
          ref={body}
          noValidate
          className={classNames("embedded-body", `${part}-body`)}
          inert={isLoading}
          onKeyDownCapture={work.begin}
          onPointerDownCapture={work.begin}
          onSubmit={preventDefault}
        >
          {children}
        </form>
        <FailureMessage message={message} onRetry={onRetry && retry} />
        {footer && (
          <footer className={classNames("embedded-footer", `${part}-footer`)}>{footer}</footer>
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

type LeaveProps = { className?: string | undefined; text?: string };

/** Closes the dialog, as Escape does. Its text is "Cancel" by default. */
export function LeaveButton({ className, text }: LeaveProps) {
  const texts = useEmbeddedTexts();
  const { leave } = useDialog();
  return (
    <Button ui="grey" className={className} text={text ?? texts.IDS_BTN_CANCEL_C} handler={leave} />
  );
}

const FIELDS =
  ":is(input:not([hidden], [type='radio']:not(:checked)), select, textarea, [contenteditable='true']):not(:disabled)";

/**
 * Focuses the first field or, without fields, the first button. Otherwise, it focuses the dialog, so that it
 * gets the keys.
 */
function focusFirst(body: HTMLElement | null): void {
  const first = body?.querySelector<HTMLElement>(FIELDS) ?? body?.querySelector("button:enabled");
  const target = first ?? body?.parentElement;
  if (target instanceof HTMLElement) keepFocusVisibility(() => target.focus());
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
function needsEnter({ target }: KeyboardEvent): boolean {
  // In an open list, Enter selects an option, even if no option was found.
  if (target instanceof Element && target.ariaExpanded === "true") return true;
  if (target instanceof HTMLButtonElement || target instanceof HTMLTextAreaElement) return true;
  // An element with a shadow tree is an editor, which has its own keys.
  return target instanceof HTMLElement && (target.isContentEditable || target.shadowRoot !== null);
}
