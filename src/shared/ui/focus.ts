import { type RefObject, useEffect, useRef } from "react";
import type { LoadMask } from "./LoadMask.ts";
import type { Messages } from "./Messages.ts";

/** What had the focus is gone, or out of reach. */
export function isFocusLost(): boolean {
  const { activeElement, body } = document;
  return !activeElement || activeElement === body || !isReachable(activeElement);
}

/** It can have the focus now. */
export function isReachable(element: Element): boolean {
  return (
    element.isConnected &&
    !element.matches(":disabled") &&
    !element.closest("[inert]") &&
    element.checkVisibility()
  );
}

/** Where the Tab key stops. */
export const STOPS =
  ":is(button, input, select, textarea, a[href], [tabindex], [contenteditable='true']):not(:disabled, [tabindex='-1'])";

/** They have a frame whoever leads to them. */
const FIELDS =
  "input:not([type='radio'], [type='checkbox']), select, textarea, [contenteditable='true']";

/** Leads the focus to an element, with a frame only if there was one before. Fields always have it. */
export function giveFocus(
  element: HTMLElement,
  { hasFrame, preventScroll = false }: { hasFrame: boolean; preventScroll?: boolean },
): void {
  element.focus({ preventScroll, focusVisible: hasFrame || element.matches(FIELDS) });
}

/** Leads the focus to a page as a whole. */
export function focusPage(page: HTMLElement | null | undefined): void {
  page?.focus({ preventScroll: true });
}

/**
 * Moves the focus as the given function does, with a frame around what gets it only if there was one
 * before. Safari and Firefox draw it around whatever a script leads to, also after a tap.
 */
export function passFocus(move: () => void): void {
  const hadFrame = document.activeElement?.matches(":focus-visible");
  move();
  const { activeElement: next } = document;
  const isField = next?.matches(FIELDS);
  if (hadFrame || isField || !(next instanceof HTMLElement)) return;
  if (!next.matches(":focus-visible")) return;
  next.blur();
  next.focus({ focusVisible: false, preventScroll: true });
}

/**
 * Keyboards and screen readers go on from a page that has come. A message or the load mask gives the
 * focus back to where it was, which may be gone by then; so may a button whose toolbar has given way
 * to another. The element is a part of the page's card.
 */
export function useFocusedPage(
  isShown: boolean,
  { mask, messages }: { mask: LoadMask; messages: Messages },
  hasOtherBar = false,
): RefObject<HTMLElement | null> {
  const part = useRef<HTMLElement>(null);
  const isFree = isShown && messages.box === undefined && !mask.isBlocking;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the toolbar counts.
  useEffect(() => {
    if (isFree && isFocusLost()) focusPage(part.current?.parentElement);
  }, [isFree, hasOtherBar]);
  return part;
}
