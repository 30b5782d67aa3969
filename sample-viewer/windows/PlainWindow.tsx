import type { ReactNode } from "react";
import type { ViewerWindow } from "./ViewerWindow.ts";
import "./plain-window.css";

type Props = {
  title: string;
  window: ViewerWindow;
  children: ReactNode;
  /** Without it, the window only tells something. */
  onApply?: () => void;
};

/** The frame of the page's own dialogs. */
export function PlainWindow({ title, window, children, onApply }: Props) {
  return (
    <>
      <header className="viewer-window-bar drag-delegate">{title}</header>
      <div className="viewer-window-body">{children}</div>
      <footer className="viewer-window-foot">
        {onApply && (
          <button type="button" className="viewer-button-main" onClick={onApply}>
            Apply
          </button>
        )}
        <button type="button" onClick={window.close}>
          {onApply ? "Cancel" : "Close"}
        </button>
      </footer>
    </>
  );
}
