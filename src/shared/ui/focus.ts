import { type RefObject, useEffect, useRef } from "react";
import type { LoadMask } from "./LoadMask.ts";
import type { Messages } from "./Messages.ts";

/** Whether the focused element is gone or can't be reached. */
export function isFocusLost(): boolean {
  const { activeElement, body } = document;
  return !activeElement || activeElement === body || !isFocusable(activeElement);
}

export function isFocusable(element: Element): boolean {
  return (
    element.isConnected &&
    !element.matches(":disabled") &&
    !element.closest("[inert]") &&
    element.checkVisibility()
  );
}

export const TAB_STOP_SELECTOR =
  ":is(button, input, select, textarea, a[href], [tabindex], [contenteditable='true']):not(:disabled, [tabindex='-1'])";

/** When fields get the focus, they always have a visible outline. */
export const FIELD_SELECTOR =
  "input:not([type='radio'], [type='checkbox']), select, textarea, [contenteditable='true']";

/** Moves the focus to an element. Fields get a visible outline even without `hasOutline`. */
export function focusElement(
  element: HTMLElement,
  { hasOutline, preventScroll = false }: { hasOutline: boolean; preventScroll?: boolean },
): void {
  element.focus({ preventScroll, focusVisible: hasOutline || element.matches(FIELD_SELECTOR) });
}

/** Moves the focus to the title of a page, so that screen readers read the title and continue from there. */
export function focusPageTitle(page: HTMLElement | null | undefined): void {
  const title = findTitle(page?.closest(TITLED_PART_SELECTOR));
  if (title) focusTitle(title);
  else page?.focus({ preventScroll: true });
}

/** Moves the focus to a title. The Tab key doesn't stop there later. */
export function focusTitle(title: HTMLElement): void {
  title.tabIndex = -1;
  title.focus({ preventScroll: true });
}

const TITLED_PART_SELECTOR = ".card, dialog";
const TITLE_SELECTOR = "h1, h2.header-title, .search-header-heading";

/** Returns the title of a page or a dialog. A page without a title has that of the page around it. */
function findTitle(part: Element | null | undefined): HTMLElement | undefined {
  if (!part) return undefined;
  const title = [...part.querySelectorAll<HTMLElement>(TITLE_SELECTOR)].findLast(isFocusable);
  // While a dialog is open, the page around it can't get the focus.
  if (title || part.matches("dialog")) return title;
  return findTitle(part.parentElement?.closest(TITLED_PART_SELECTOR));
}

/**
 * Calls a function that moves the focus. The new element has a visible outline only if the previous one had
 * it. Otherwise, Safari and Firefox would draw an outline even after a tap.
 */
export function preserveFocusVisibility(moveFocus: () => void): void {
  const hadOutline = document.activeElement?.matches(":focus-visible");
  moveFocus();
  const { activeElement: next } = document;
  const isField = next?.matches(FIELD_SELECTOR);
  if (hadOutline || isField || !(next instanceof HTMLElement)) return;
  if (!next.matches(":focus-visible")) return;
  next.blur();
  next.focus({ focusVisible: false, preventScroll: true });
}

type PageState = {
  title?: string;
  /** The object that the page shows. Distinguishes pages that have the same title. */
  subject?: unknown;
  /** Whether another toolbar, such as the one for selected rows, has replaced that of the page. */
  hasOtherToolbar?: boolean;
};

/**
 * Moves the focus to a page that has just appeared, or whose focused element is gone. If the focused button
 * still exists, such as "Back", the focus moves as well: otherwise, screen readers would not mention the new
 * page. The returned ref is for an element inside the page.
 */
export function usePageFocus(
  isShown: boolean,
  { mask, messages }: { mask: LoadMask; messages: Messages },
  { title, subject, hasOtherToolbar }: PageState = {},
): RefObject<HTMLElement | null> {
  const childRef = useRef<HTMLElement>(null);
  const announced = useRef({ title, subject });
  const isUsable = isShown && messages.box === undefined && !mask.isBlocking;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs after each change of the toolbar.
  useEffect(() => {
    if (!isUsable) return;
    const isNew = announced.current.title !== title || announced.current.subject !== subject;
    announced.current = { title, subject };
    const { activeElement: focused } = document;
    // Keep the focus in a dialog, and in a list that has the same name as the page.
    const staysInPlace = focused?.ariaLabel?.startsWith(title ?? "") || focused?.closest("dialog");
    if (isFocusLost() || (isNew && !staysInPlace)) focusPageTitle(childRef.current?.parentElement);
  }, [isUsable, hasOtherToolbar, title, subject]);
  return childRef;
}
