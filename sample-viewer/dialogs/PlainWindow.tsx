import { type FormEvent, type ReactNode, useEffect, useRef } from "react";
import type { ViewerWindow } from "../windows/ViewerWindow.ts";
import "./plain-window.css";

type Props = {
  title: string;
  window: ViewerWindow;
  children: ReactNode;
  /** Closes the window as well. Without it, the window only tells something. */
  onApply?: () => void;
  /** Whoever applies it closes it. */
  staysOpen?: boolean;
  applyText?: string;
  isDisabled?: boolean | undefined;
  /** What went wrong. */
  message?: string | undefined;
};

/** The frame of the page's own dialogs. */
export function PlainWindow(props: Props) {
  const {
    title,
    window,
    children,
    onApply,
    applyText = "Apply",
    staysOpen = false,
    isDisabled,
    message,
  } = props;
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => body.current?.querySelector<HTMLElement>("input, select, button")?.focus(), []);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!staysOpen) window.close();
    onApply?.();
  };
  return (
    <form className="viewer-window-form" onSubmit={submit}>
      <h2 className="viewer-window-bar drag-delegate">{title}</h2>
      <div ref={body} className="viewer-window-body">
        {children}
        {message && (
          <p className="viewer-window-failure" role="alert">
            {message}
          </p>
        )}
      </div>
      <footer className="viewer-window-foot">
        {onApply && (
          <button type="submit" className="viewer-button-main" disabled={isDisabled}>
            {applyText}
          </button>
        )}
        <button type="button" onClick={window.close}>
          {onApply ? "Cancel" : "Close"}
        </button>
      </footer>
    </form>
  );
}
