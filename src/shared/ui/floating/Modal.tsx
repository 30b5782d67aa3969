import {
  type ComponentProps,
  type MouseEvent,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from "react";
import { classNames } from "../classNames.ts";
import {
  focusPageTitle,
  isFocusLost,
  preserveFocusVisibility,
  TAB_STOP_SELECTOR,
} from "../focus.ts";
import { ignoreEarlierTaps } from "../input/taps.ts";
import { useVisibleAreaStyles } from "./visibleArea.ts";
import "./modal.css";

type Props = ComponentProps<"dialog"> & {
  /**
   * Selectors for the element that gets the focus first. The first selector with a match is used. By default,
   * the first control gets it.
   */
  initialFocus?: readonly string[] | undefined;
  /**
   * Called when the user taps beside the content, presses Escape or goes back. Without this, the user can't
   * close the dialog.
   */
  onDismiss?: (() => void) | undefined;
  ignoresOutsideTaps?: boolean;
  /**
   * Called instead of `onDismiss` for the Escape key and the back gesture. For content that has pages of its
   * own, and may first go back to the previous one.
   */
  onBack?: (() => void) | undefined;
};

/**
 * A native dialog that covers the whole screen. Its content may be smaller. The browser keeps the focus
 * inside, returns it at the end, and blocks everything below.
 */
export function Modal({
  initialFocus = [],
  onDismiss,
  onBack = onDismiss,
  ignoresOutsideTaps = false,
  className,
  children,
  ...others
}: Props) {
  const dialog = useRef<HTMLDialogElement>(null);
  const pressedElement = useRef<EventTarget>(null);
  useVisibleAreaStyles(dialog);

  const openDialog = useEffectEvent((element: HTMLDialogElement) =>
    openDialogWithFocus(element, initialFocus),
  );
  useLayoutEffect(() => {
    const { current: element } = dialog;
    // The button that opened the dialog may be gone when it closes, for example because the device was
    // rotated. The element around the button then gets the focus.
    const fallbackFocus =
      document.activeElement?.parentElement?.closest<HTMLElement>("[tabindex]:not(h1, h2)");
    preserveFocusVisibility(() => element && openDialog(element));
    ignoreEarlierTaps();
    return () => {
      ignoreEarlierTaps();
      preserveFocusVisibility(() => {
        element?.close();
        const isLost = isFocusLost() || element?.contains(document.activeElement);
        if (isLost) fallbackFocus?.focus({ preventScroll: true });
      });
      // React ignores events while it changes the page, so a field would not notice that it has the focus
      // again. Repeat the event afterwards.
      const { activeElement } = document;
      queueMicrotask(() => {
        // Check again. The element that got the focus back may have been removed with the dialog. The page
        // may also have another title now.
        if (isFocusLost() || document.activeElement === fallbackFocus)
          preserveFocusVisibility(() => focusPageTitle(fallbackFocus));
        if (activeElement !== document.activeElement) return;
        activeElement?.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
      });
    };
  }, []);

  // Waits for the click, which is the last event of a tap. If the dialog closed earlier, the click would hit
  // what is below. A text selection that starts inside and ends beside the content is no tap.
  const closeOnOutsideTap = (event: MouseEvent<HTMLDialogElement>) => {
    const isOutside = event.target === dialog.current && pressedElement.current === dialog.current;
    if (isOutside && !ignoresOutsideTaps) onDismiss?.();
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
        pressedElement.current = event.target;
      }}
      onClick={closeOnOutsideTap}
    >
      {children}
    </dialog>
  );
}

/**
 * Lets the browser set the focus when it opens the dialog. On a page with many widgets, it would take long to
 * move the focus afterwards.
 */
function openDialogWithFocus(dialog: HTMLDialogElement, initialFocus: readonly string[]): void {
  const candidates = initialFocus.map((selector) => dialog.querySelector<HTMLElement>(selector));
  const initialElement = candidates.find((each) => each !== null);
  initialElement?.setAttribute("autofocus", "");
  dialog.showModal();
  initialElement?.removeAttribute("autofocus");
  const { activeElement: focused } = document;
  // Put the cursor at the end of the text, where the user continues to write.
  if (focused instanceof HTMLTextAreaElement) focused.selectionStart = focused.value.length;
  // The browser has focused an element that scrolls. Focus the first control in it instead.
  if (!initialElement && focused !== dialog && !focused?.matches(TAB_STOP_SELECTOR)) {
    focused?.querySelector<HTMLElement>(TAB_STOP_SELECTOR)?.focus();
  }
}
