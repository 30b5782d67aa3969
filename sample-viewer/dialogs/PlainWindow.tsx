import {
  type FormEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { UnsavedInput } from "../../src/embedded/window/UnsavedInput.ts";
import { preserveFocusVisibility } from "../../src/shared/ui/focus.ts";
import { useRestoreLostFocus } from "../../src/shared/ui/useRestoreLostFocus.ts";
import { useUnloadWarning } from "../../src/shared/ui/useUnloadWarning.ts";
import type { ViewerWindow } from "../windows/ViewerWindow.ts";
import "./plain-window.css";

type Props = {
  title: string;
  window: ViewerWindow;
  children: ReactNode;
  /**
   * Called when the user confirms, after the window has closed. Without it, the window only has a button to
   * close it.
   */
  onApply?: () => void;
  /** The window stays open until `onApply` closes it. */
  staysOpen?: boolean;
  applyText?: string;
  isDisabled?: boolean | undefined;
  /** The input is already being saved, so the window can close without asking the user. */
  isConfirmed?: boolean;
  /** A button for another action, beside the main one. */
  secondAction?: ReactNode;
  message?: string | undefined;
  /** Everything that the user can enter. If it has changed, the window asks the user before it closes. */
  draft?: unknown;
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
    isConfirmed = false,
    secondAction,
    message,
    draft,
  } = props;
  const form = useRef<HTMLFormElement>(null);
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const firstControl = body.current?.querySelector<HTMLElement>("input, select, button");
    preserveFocusVisibility(() => firstControl?.focus());
  }, []);
  const [work] = useState(() => new UnsavedInput());
  useLayoutEffect(() => {
    work.draft = draft;
    window.hasUnsavedChanges = () => work.hasChanges && !isConfirmed;
  });
  useUnloadWarning(() => work.hasChanges);
  useRestoreLostFocus(form);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!staysOpen) window.close();
    onApply?.();
  };
  return (
    <form
      ref={form}
      className="viewer-window-form"
      aria-label={title}
      onSubmit={submit}
      onKeyDownCapture={work.startTracking}
      onPointerDownCapture={work.startTracking}
      onKeyDown={handleSearchKeys}
    >
      <h2 className="viewer-window-bar drag-delegate">{title}</h2>
      <div ref={body} className="viewer-window-body">
        {children}
      </div>
      {message && (
        <p className="viewer-window-failure" role="alert">
          {message}
        </p>
      )}
      <footer className="viewer-window-foot">
        {secondAction}
        {secondAction && <span className="viewer-spacer" />}
        {onApply && (
          <button type="submit" className="viewer-button-main" disabled={isDisabled}>
            {applyText}
          </button>
        )}
        <button type="button" onClick={window.requestClose}>
          {onApply ? "Cancel" : "Close"}
        </button>
      </footer>
    </form>
  );
}

/** In a search field, Enter must not confirm the dialog, and the first Escape must not close it. */
function handleSearchKeys(event: KeyboardEvent): void {
  const { key, target } = event;
  if (!(target instanceof HTMLInputElement && target.type === "search")) return;
  if (key === "Enter") event.preventDefault();
  // Escape clears the field. The browser does that itself.
  if (key === "Escape" && target.value !== "") event.stopPropagation();
}
