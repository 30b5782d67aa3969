import {
  type ComponentProps,
  type MouseEvent,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from "react";
import { classNames } from "../classNames.ts";
import { focusPage, isFocusLost, keepFocusVisibility, TAB_STOPS } from "../focus.ts";
import { ignoreEarlierTaps } from "../input/taps.ts";
import { useVisibleAreaStyles } from "./getVisibleArea.ts";
import "./modal.css";

type Props = ComponentProps<"dialog"> & {
  /**
   * Selectors for the element that gets the focus first. The first selector with a match is used. By default,
   * the first control gets it.
   */
  starts?: readonly string[] | undefined;
  /**
   * Called when the user taps beside the content, presses Escape or goes back. Without this, the user can't
   * close the dialog.
   */
  onDismiss?: (() => void) | undefined;
  staysOnTap?: boolean;
  /**
   * Called instead of `onDismiss` for the Escape key and the back gesture, if they may go back within the
   * content.
   */
  onBack?: (() => void) | undefined;
};

/**
 * A native dialog that covers the whole screen. Its content may be smaller. The browser keeps the focus
 * inside, returns it at the end, and blocks everything below.
 */
export function Modal({
  starts = [],
  onDismiss,
  onBack = onDismiss,
  staysOnTap = false,
  className,
  children,
  ...others
}: Props) {
  const dialog = useRef<HTMLDialogElement>(null);
  const pressed = useRef<EventTarget>(null);
  useVisibleAreaStyles(dialog);

  const show = useEffectEvent((element: HTMLDialogElement) => openWithFocus(element, starts));
  useLayoutEffect(() => {
    const { current: element } = dialog;
    // The button that opened the dialog may be gone when it closes, for example because the device was
    // rotated. The element around the button then gets the focus.
    const around =
      document.activeElement?.parentElement?.closest<HTMLElement>("[tabindex]:not(h1, h2)");
    keepFocusVisibility(() => element && show(element));
    ignoreEarlierTaps();
    return () => {
      ignoreEarlierTaps();
      keepFocusVisibility(() => {
        element?.close();
        const isLost = isFocusLost() || element?.contains(document.activeElement);
        if (isLost) around?.focus({ preventScroll: true });
      });
      // React ignores events while it changes the page, so a field would not notice that it has the focus
      // again. Repeat the event afterwards.
      const { activeElement } = document;
      queueMicrotask(() => {
        // Check again. The element that got the focus back may have been removed with the dialog. The page
        // may also have another title now.
        if (isFocusLost() || document.activeElement === around)
          keepFocusVisibility(() => focusPage(around));
        if (activeElement !== document.activeElement) return;
        activeElement?.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
      });
    };
  }, []);

  // Waits for the click, which is the last event of a tap. If the dialog closed earlier, the click would hit
  // what is below. A text selection that starts inside and ends beside the content is no tap.
  const closeBeside = (event: MouseEvent<HTMLDialogElement>) => {
    const isBeside = event.target === dialog.current && pressed.current === dialog.current;
    if (isBeside && !staysOnTap) onDismiss?.();
  };

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the Escape key arrives as a cancel event.
    <dialog
      {...others}
      ref={dialog}
      className={classNames("modal", className)}
      closedby={onDismiss ? "closerequest" : "none"}
      onCancel={(event) => {
        if (event.target !== dialog.current || !event.cancelable) return;
        event.preventDefault();
        onBack?.();
      }}
      // If the user hasn't tapped since the last `cancel` event, Chrome closes the dialog although the page
      // prevents it. Open it again.
      onClose={(event) => {
        if (event.target !== dialog.current || dialog.current.open) return;
        dialog.current.showModal();
        onBack?.();
      }}
      onPointerDown={(event) => {
        pressed.current = event.target;
      }}
      onClick={closeBeside}
    >
      {children}
    </dialog>
  );
}

/**
 * Lets the browser set the focus when it opens the dialog. On a page with many widgets, it would take long to
 * move the focus afterwards.
 */
function openWithFocus(dialog: HTMLDialogElement, starts: readonly string[]): void {
  const found = starts.map((selector) => dialog.querySelector<HTMLElement>(selector));
  const start = found.find((each) => each !== null);
  start?.setAttribute("autofocus", "");
  dialog.showModal();
  start?.removeAttribute("autofocus");
  const { activeElement: first } = document;
  // Put the cursor at the end of the text, where the user continues to write.
  if (first instanceof HTMLTextAreaElement) first.selectionStart = first.value.length;
  // The browser has focused an element that scrolls. Focus the first control in it instead.
  if (!start && first !== dialog && !first?.matches(TAB_STOPS)) {
    first?.querySelector<HTMLElement>(TAB_STOPS)?.focus();
  }
}
