import {
  type ComponentProps,
  type MouseEvent,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from "react";
import { classNames } from "../classNames.ts";
import { focusPage, isFocusLost, passFocus, STOPS } from "../focus.ts";
import { ignoreEarlierTaps } from "../input/taps.ts";
import { useSeenPart } from "./seenPart.ts";
import "./modal.css";

type Props = ComponentProps<"dialog"> & {
  /** Selectors of what gets the focus first, by preference. Otherwise it is what can be used first. */
  starts?: readonly string[] | undefined;
  /** Asked for by a tap beside the content, the Escape key or the device's back gesture. */
  onDismiss?: (() => void) | undefined;
  /** A tap beside the content does nothing. */
  staysOnTap?: boolean;
  /** In its place for the key and the gesture, where these may lead back within the content. */
  onBack?: (() => void) | undefined;
};

/**
 * A native dialog over the whole screen, with its content somewhere inside. The browser keeps the
 * focus in it, gives it back at the end, and lets nothing beneath be reached.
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
  useSeenPart(dialog);

  const show = useEffectEvent((element: HTMLDialogElement) => open(element, starts));
  useLayoutEffect(() => {
    const { current: element } = dialog;
    // The button that opened it may be gone by the end, as after a turn of the device.
    const around =
      document.activeElement?.parentElement?.closest<HTMLElement>("[tabindex]:not(h1, h2)");
    passFocus(() => element && show(element));
    ignoreEarlierTaps();
    return () => {
      ignoreEarlierTaps();
      passFocus(() => {
        element?.close();
        const isLost = isFocusLost() || element?.contains(document.activeElement);
        if (isLost) around?.focus({ preventScroll: true });
      });
      // React hears nothing while it changes the page, and fields would not know that they have it.
      const { activeElement } = document;
      queueMicrotask(() => {
        // What has got the focus back may go in the same step as the dialog, and titles change then.
        if (isFocusLost() || document.activeElement === around) passFocus(() => focusPage(around));
        if (activeElement !== document.activeElement) return;
        activeElement?.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
      });
    };
  }, []);

  // The tap is over when its click arrives, so no part of it reaches what then lies bare. A
  // selection of text that ends beside the content is no tap: it began inside.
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
      // Without a tap since it was last asked, Chrome closes it whatever the page says.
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

/** The browser itself leads the focus: to lead it on afterwards takes long on a page with many widgets. */
function open(dialog: HTMLDialogElement, starts: readonly string[]): void {
  const found = starts.map((selector) => dialog.querySelector<HTMLElement>(selector));
  const start = found.find((each) => each !== null);
  start?.setAttribute("autofocus", "");
  dialog.showModal();
  start?.removeAttribute("autofocus");
  const { activeElement: first } = document;
  // Who comes back to a text goes on writing it.
  if (first instanceof HTMLTextAreaElement) first.selectionStart = first.value.length;
  // It begins with a part that scrolls, although something in it can be used.
  if (!start && first !== dialog && !first?.matches(STOPS)) {
    first?.querySelector<HTMLElement>(STOPS)?.focus();
  }
}
