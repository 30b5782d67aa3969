import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { FailureMessage } from "./FailureMessage.tsx";
import { useHeldFocus } from "./useHeldFocus.ts";
import "./dialog-frame.css";

type Props = {
  /** The class of the whole dialog. */
  className: string;
  /** What the classes of its parts begin with, such as "diagnostics-dialog" for its "-body". */
  part: string;
  title: string;
  /** False for a dialog so small that its only field says what it is about. */
  hasHeader?: boolean;
  isLoading?: boolean;
  /** What went wrong, beside the buttons with which one can try again. */
  message?: string | undefined;
  /** What has failed can be tried again without them. */
  onRetry?: (() => void) | undefined;
  /** The buttons: what confirms, then what leaves. A list of choices has none. */
  footer?: ReactNode;
  /** The Enter key, where no list is open. Absent while there is nothing to confirm. */
  onConfirm?: (() => void) | undefined;
  /** Closes the window that the page has put around the dialog. */
  onClose: () => void;
  children: ReactNode;
};

/** What all dialogs in windows of the page share. The page moves the window by the header. */
export function DialogFrame(props: Props) {
  const { className, part, title, hasHeader = true, footer, children } = props;
  const { isLoading = false, message, onRetry, onConfirm, onClose } = props;
  const dialog = useRef<HTMLElement>(null);
  const body = useRef<HTMLDivElement>(null);
  useHeldFocus(dialog);
  useEffect(() => {
    const before = document.activeElement;
    focusFirst(body.current);
    return () => {
      if (before instanceof HTMLElement) before.focus();
    };
  }, []);

  const retry = () => {
    // Its button goes, and the keys would no longer reach this dialog.
    focusFirst(body.current);
    onRetry?.();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (isUsed(event)) return;
    if (event.key === "Escape") {
      event.stopPropagation();
      onClose();
    }
    if (event.key === "Enter" && !hasUseForEnter(event.target) && !isLoading) onConfirm?.();
  };

  return (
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
      <div ref={body} className={classNames("embedded-body", `${part}-body`)}>
        {children}
      </div>
      <FailureMessage message={message} onRetry={onRetry && retry} />
      {footer && (
        <footer className={classNames("embedded-footer", `${part}-footer`)}>{footer}</footer>
      )}
      <LoadingMask isShown={isLoading} />
    </section>
  );
}

const USABLE = ":is(input, select, textarea, button):enabled";

/** The first that can be used. Without any, the dialog itself hears the keys. */
function focusFirst(body: HTMLElement | null): void {
  (body?.querySelector<HTMLElement>(USABLE) ?? body?.parentElement)?.focus();
}

/** An open list takes the keys for itself. A closed one says so of Escape, but does nothing with it. */
function isUsed({ defaultPrevented, key, target, nativeEvent }: KeyboardEvent): boolean {
  // Letters are still being put together, as in Japanese.
  if (nativeEvent.isComposing) return true;
  const isClosedList = target instanceof Element && target.ariaExpanded === "false";
  return defaultPrevented && !(key === "Escape" && isClosedList);
}

/** A button is pressed with it, and a long text goes on in the next line. */
function hasUseForEnter(target: EventTarget): boolean {
  if (target instanceof HTMLButtonElement || target instanceof HTMLTextAreaElement) return true;
  return target instanceof HTMLElement && target.isContentEditable;
}
