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
export const FIELDS =
  "input:not([type='radio'], [type='checkbox']), select, textarea, [contenteditable='true']";

/** Leads the focus to an element, with a frame only if there was one before. Fields always have it. */
export function giveFocus(
  element: HTMLElement,
  { hasFrame, preventScroll = false }: { hasFrame: boolean; preventScroll?: boolean },
): void {
  element.focus({ preventScroll, focusVisible: hasFrame || element.matches(FIELDS) });
}

/**
 * Leads the focus to a page that has come, or on which what had the focus is gone. Its title is said
 * then, and reading goes on from there.
 */
export function focusPage(page: HTMLElement | null | undefined): void {
  const title = findTitle(page?.closest(PARTS));
  if (title) focusTitle(title);
  else page?.focus({ preventScroll: true });
}

/** Leads the focus to a heading. Keys stop there only this once. */
export function focusTitle(title: HTMLElement): void {
  title.tabIndex = -1;
  title.focus({ preventScroll: true });
}

/** What can have a title. */
const PARTS = ".card, dialog";
const TITLES = "h1, h2.header-title, .search-header-heading";

/** Several pages may share the toolbar around them, and the title in it, unless they have their own. */
function findTitle(part: Element | null | undefined): HTMLElement | undefined {
  if (!part) return undefined;
  const title = [...part.querySelectorAll<HTMLElement>(TITLES)].findLast(isReachable);
  // What lies around a dialog is out of reach.
  if (title || part.matches("dialog")) return title;
  return findTitle(part.parentElement?.closest(PARTS));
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

type PageState = {
  title?: string;
  /** What it is about: another page may have the same title. */
  subject?: unknown;
  /** Its toolbar has given way to another. */
  hasOtherBar?: boolean;
};

/**
 * Keyboards and screen readers go on from a page that has come. A message or the load mask gives the
 * focus back to where it was, which may be gone by then; so may a button whose toolbar has given way
 * to another. Or the button is still there, as a way back is, and nothing of the new page would be heard.
 * The element is a part of the page's card.
 */
export function useFocusedPage(
  isShown: boolean,
  { mask, messages }: { mask: LoadMask; messages: Messages },
  { title, subject, hasOtherBar }: PageState = {},
): RefObject<HTMLElement | null> {
  const part = useRef<HTMLElement>(null);
  const said = useRef({ title, subject });
  const isFree = isShown && messages.box === undefined && !mask.isBlocking;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the toolbar counts.
  useEffect(() => {
    if (!isFree) return;
    const isNew = said.current.title !== title || said.current.subject !== subject;
    said.current = { title, subject };
    const { activeElement: holder } = document;
    // A list that has taken the focus has the same name. And nobody is called away from a dialog.
    const isLeft = holder?.ariaLabel?.startsWith(title ?? "") || holder?.closest("dialog");
    if (isFocusLost() || (isNew && !isLeft)) focusPage(part.current?.parentElement);
  }, [isFree, hasOtherBar, title, subject]);
  return part;
}
