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
import { isFocusLost, passFocus } from "../../shared/ui/focus.ts";
import { LOOK_UP_MS } from "../../shared/ui/input/keys.ts";
import { Messages } from "../../shared/ui/Messages.ts";
import { useHeldFocus } from "../../shared/ui/useHeldFocus.ts";
import { useUnloadQuestion } from "../../shared/ui/useUnloadQuestion.ts";
import { Button } from "../controls/Button.tsx";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { Exchange } from "./Exchange.ts";
import { FailureMessage } from "./FailureMessage.tsx";
import { MessageBox } from "./MessageBox.tsx";
import { WorkContext } from "./subject.ts";
import "./dialog-frame.css";

type Props = {
  /** The class of the whole dialog. */
  className: string;
  /** What the classes of its parts begin with, such as "diagnostics-dialog" for its "-body". */
  part: string;
  title: string;
  /** False for a dialog so small that its only field says what it is about. */
  hasHeader?: boolean;
  /** What it reads and saves. Without one, the three after it tell what is known of that. */
  exchange?: Exchange;
  /** Until that is over, nothing in its body can be changed. */
  isLoading?: boolean;
  /** What went wrong, beside the buttons with which one can try again. */
  message?: string | undefined;
  /** What has failed can be tried again without them. */
  onRetry?: (() => void) | undefined;
  /** The buttons: what confirms, then the `LeaveButton`. A list of choices has none. */
  footer?: ReactNode;
  /** The Enter key, where no list is open. Absent while there is nothing to confirm. */
  onConfirm?: (() => void) | undefined;
  /** Closes the window that the page has put around the dialog. Nobody is asked any more. */
  onClose: () => void;
  /**
   * All that a user can enter, as one value such as a list of the state's fields. Once it has been
   * changed, Escape, the `LeaveButton` and the end of the page ask before it is lost.
   */
  draft?: unknown;
  children: ReactNode;
};

const DialogContext = createContext({
  leave: () => {},
  confirm: () => {},
  /** Puts a question, in simple markup, over the dialog. True for Yes alone. */
  ask: async (_question: string) => false,
});

/** For what also confirms the dialog around it, such as a double click, leaves it, or asks in it. */
export const useDialog = () => useContext(DialogContext);

/**
 * What all dialogs in windows of the page share. The page moves the window by the header. The
 * keyboard stays in the dialog, and unfinished work isn't lost without a question.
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
  useUnloadQuestion(() => work.exists);
  useHeldFocus(dialog);
  useEffect(() => {
    const before = document.activeElement;
    const focusVisible = before?.matches(":focus-visible") ?? false;
    const { current } = dialog;
    passFocus(() => current?.focus());
    return () => {
      // Another dialog may have come and taken it.
      const { activeElement, body: nowhere } = document;
      const isFree = activeElement === nowhere || current?.contains(activeElement);
      // Safari would draw a frame around it also after a tap.
      if (isFree && before instanceof HTMLElement) {
        before.focus({ focusVisible, preventScroll: true });
      }
    };
  }, []);
  useEffect(() => {
    // What is read at the start may bring the first field, unless somebody has gone on meanwhile.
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
    // What is being saved goes on without the dialog.
    if (!exchange.isSaving && work.exists) {
      if (!(await messages.askToDiscard())) return;
      // The page may only hide its window.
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
   * What is typed while it waits goes nowhere. An Enter right after that was for it, and confirms nothing,
   * also where the last letters have still come to a field.
   */
  const isMissed = ({ key, timeStamp }: KeyboardEvent) => {
    const goesOn = timeStamp - missedAt.current < LOOK_UP_MS;
    const isForNothing = goesOn || (isLoading && key.length === 1);
    if (isForNothing) missedAt.current = timeStamp;
    return isForNothing;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const isForNothing = isMissed(event);
    // The question has keys of its own, which the page's window is not to hear either.
    if (messages.box) return event.stopPropagation();
    if (isUsed(event)) return;
    if (event.key === "Escape") {
      event.stopPropagation();
      // The same key would close the question at once.
      event.preventDefault();
      void leave();
    }
    if (event.key === "Enter" && !hasUseForEnter(event) && !isForNothing) confirm();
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
        {/* Else its choices would be one with those of the same name in the page, which may stand in a
            form itself: the Enter key would send that. */}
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

/** Leaves the dialog around it, as Escape does. It is called Cancel, unless it is named otherwise. */
export function LeaveButton({ className, text }: LeaveProps) {
  const texts = useEmbeddedTexts();
  const { leave } = useDialog();
  return (
    <Button ui="grey" className={className} text={text ?? texts.IDS_BTN_CANCEL_C} handler={leave} />
  );
}

const FIELDS =
  ":is(input:not([hidden], [type='radio']:not(:checked)), select, textarea, [contenteditable='true']):not(:disabled)";

/** The first field or, without any, the first button. Else the dialog itself hears the keys. */
function focusFirst(body: HTMLElement | null): void {
  const first = body?.querySelector<HTMLElement>(FIELDS) ?? body?.querySelector("button:enabled");
  const target = first ?? body?.parentElement;
  if (target instanceof HTMLElement) passFocus(() => target.focus());
}

/** An open list takes the keys for itself. A closed one says so of Escape, but does nothing with it. */
function isUsed({ defaultPrevented, key, target }: KeyboardEvent): boolean {
  const isClosedList = target instanceof Element && target.ariaExpanded === "false";
  return defaultPrevented && !(key === "Escape" && isClosedList);
}

/** A button is pressed with it, and a long text goes on in the next line. */
function hasUseForEnter({ target }: KeyboardEvent): boolean {
  // It was to choose something, also where the open list has found nothing.
  if (target instanceof Element && target.ariaExpanded === "true") return true;
  if (target instanceof HTMLButtonElement || target instanceof HTMLTextAreaElement) return true;
  // An editor with a tree of its own has keys of its own, too.
  return target instanceof HTMLElement && (target.isContentEditable || target.shadowRoot !== null);
}
