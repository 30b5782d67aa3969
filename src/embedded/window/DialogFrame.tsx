import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import "./dialog-frame.css";

type Props = {
  /** The class of the whole dialog. */
  className: string;
  /** What the classes of its parts begin with, such as "diagnostics-dialog" for its "-body". */
  part: string;
  title: string;
  isLoading?: boolean;
  /** What went wrong, beside the buttons with which one can try again. */
  message?: string | undefined;
  /** The buttons: what confirms, then what leaves. */
  footer: ReactNode;
  /** The Enter key, where no list is open. Absent while there is nothing to confirm. */
  onConfirm?: (() => void) | undefined;
  /** Closes the window that the page has put around the dialog. */
  onClose: () => void;
  children: ReactNode;
};

/** What all dialogs in windows of the page share. The page moves the window by the header. */
export function DialogFrame(props: Props) {
  const { className, part, title, isLoading = false, message, footer, children } = props;
  const { onConfirm, onClose } = props;
  const titleId = useId();
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const before = document.activeElement;
    body.current?.querySelector<HTMLElement>("input, select, textarea, button")?.focus();
    return () => {
      if (before instanceof HTMLElement) before.focus();
    };
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    // An open list has used the key for itself.
    if (event.defaultPrevented) return;
    if (event.key === "Escape") {
      event.stopPropagation();
      onClose();
    }
    const isPress = event.target instanceof HTMLButtonElement;
    if (event.key === "Enter" && !isPress && !isLoading) onConfirm?.();
  };

  return (
    <section
      className={classNames("embedded-dialog", className)}
      aria-labelledby={titleId}
      onKeyDown={onKeyDown}
    >
      <header id={titleId} className={classNames(`${part}-header`, "drag-delegate")}>
        {title}
      </header>
      <div ref={body} className={classNames("embedded-body", `${part}-body`)}>
        {children}
      </div>
      {message && (
        <p className="embedded-message" role="alert">
          {message}
        </p>
      )}
      <footer className={classNames("embedded-footer", `${part}-footer`)}>{footer}</footer>
      <LoadingMask isShown={isLoading} />
    </section>
  );
}
