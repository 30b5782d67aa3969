import { isFocusLost, isReachable } from "../../../shared/ui/focus.ts";
import type { Entering } from "./Entering.ts";

/** The press that brings a window back to the front comes so soon after it. */
const RETURN_MS = 300;
/** Whoever ends a figure sooner has not seen yet what has taken the keyboard. */
const SEEN_MS = 600;
const WINDOWS = "dialog, [role=dialog], [role=alertdialog], [aria-modal=true]";
/** They have a use for all keys. */
const FIELDS = "input, select, textarea, iframe, [contenteditable]";
/** What figures are written with, and what leads from one to the next. */
const FIGURE_KEYS = /^(\S|Arrow\w+|Backspace)$/;

/** Nothing else on the page has the keyboard, or only the grid around this part of it. */
export function hasFreeKeyboard(part: Element): boolean {
  return isFocusLost() || gridAround(part).contains(document.activeElement);
}

/**
 * Until the returned function is called, whoever enters figures in a grid goes on there, and ends that by
 * a press or the keys elsewhere. Whatever else takes the keyboard for a while, such as another window, a
 * message or a mask, only interrupts. `press` takes the keys that are for no field.
 */
export function holdKeyboard(
  scroller: HTMLElement,
  entering: Entering,
  press: (event: KeyboardEvent) => void,
): () => void {
  const grid = gridAround(scroller);
  const hold = new AbortController();
  const listening = { capture: true, signal: hold.signal };
  let isPressed = false;
  let returnedAt = Number.NEGATIVE_INFINITY;
  /** When a key was for the grid last, or something else took the keyboard. */
  let heldAt = Number.NEGATIVE_INFINITY;
  const findField = () => grid.querySelector<HTMLElement>(".grid-cell-edit-numeric-input");
  const isReturning = () => performance.now() - returnedAt < RETURN_MS;

  /** Not so where a message is answered, somebody comes back from another window, or only scrolls. */
  const isElsewhere = (event: MouseEvent, target: Element) => {
    const field = findField();
    if (target === field || (isReturning() && !grid.contains(target))) return false;
    if (target === scroller && isOnBar(event, scroller)) return false;
    const over = target.closest(WINDOWS);
    return (!over || over.contains(grid)) && !isOnCover(event, field ?? scroller);
  };
  const onMouseDown = (event: MouseEvent) => {
    const { target } = event;
    isPressed = entering.isUnderWay && target instanceof Element && isElsewhere(event, target);
    setTimeout(() => {
      isPressed = false;
    });
    const isLeft = document.activeElement !== findField() && hasFreeKeyboard(scroller);
    if (isPressed && isLeft) entering.leave();
  };
  const onFocusOut = ({ target }: Event) => {
    heldAt = performance.now();
    // A press that leaves the keyboard where it is ends nothing.
    if (isPressed) entering.leave();
    else if (target === findField()) setTimeout(finishClosed);
  };
  /** Not every keyboard on a screen has a key that ends a figure: its user closes it. */
  const finishClosed = () => {
    const field = findField();
    const isClosed = document.hasFocus() && document.activeElement === document.body;
    const isOnScreen = matchMedia("(pointer: coarse)").matches && !isReturning();
    if (field && isClosed && isOnScreen && findTop(field) === field) entering.finish();
  };

  /** Buttons and masks that have come by themselves have no use for figures. Fields have. */
  const isForGrid = (event: KeyboardEvent) => {
    if (hasFreeKeyboard(scroller)) return true;
    if (document.activeElement?.matches(FIELDS)) return false;
    const isEnd = event.key === "Enter" || event.key === "Tab";
    return isOfFigures(event) || (isEnd && performance.now() - heldAt < SEEN_MS);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    isPressed = false;
    if (!entering.isUnderWay || event.isComposing || !isForGrid(event)) return;
    heldAt = performance.now();
    const field = findField();
    if (field) pressInField(event, field);
    else if (!grid.contains(document.activeElement)) pressBetween(event);
    // It may open something, or lead on to the page.
    else if (!isOfFigures(event)) entering.leave();
  };
  const pressInField = (event: KeyboardEvent, field: HTMLElement) => {
    field.focus({ preventScroll: true });
    event.stopPropagation();
    if (act(event, entering) || (!hasKeys(field) && add(event, entering))) event.preventDefault();
    // Keys lead on from the cell.
    if (!entering.entry) scroller.focus();
  };
  const pressBetween = (event: KeyboardEvent) => {
    scroller.focus({ preventScroll: true });
    event.stopPropagation();
    press(event);
  };

  document.addEventListener("mousedown", onMouseDown, listening);
  document.addEventListener("keydown", onKeyDown, listening);
  grid.addEventListener("focusout", onFocusOut, listening);
  addEventListener(
    "focus",
    ({ target }) => {
      if (target === window) returnedAt = performance.now();
    },
    { signal: hold.signal },
  );
  return () => hold.abort();
}

function isOfFigures({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return FIGURE_KEYS.test(key) && !ctrlKey && !metaKey && !altKey;
}

/** Tells whether the key does something, or is not to. */
function act({ key, ctrlKey, metaKey }: KeyboardEvent, entering: Entering): boolean {
  if (key === "Escape") entering.giveUp();
  else if (key === "Enter" || key === "Tab") entering.finish();
  else return /^\p{L}$/u.test(key) && !ctrlKey && !metaKey;
  return true;
}

/** Behind a mask, it gets no keys of its own. */
function hasKeys(field: Element): boolean {
  const isSeen = field.checkVisibility({ visibilityProperty: true });
  return document.activeElement === field && isSeen && isReachable(field);
}

function add({ key, ctrlKey, metaKey }: KeyboardEvent, entering: Entering): boolean {
  if (ctrlKey || metaKey) return false;
  if (key === "Backspace") entering.type(entering.text.slice(0, -1));
  else if (key.length === 1) entering.type(entering.text + key);
  return true;
}

function gridAround(part: Element): Element {
  return part.parentElement ?? part;
}

/** A message or a mask lies over this part of the grid, and where the press was. */
function isOnCover({ clientX, clientY }: MouseEvent, part: Element): boolean {
  const cover = findTop(part);
  if (!cover || cover.contains(part) || gridAround(part).contains(cover)) return false;
  return document.elementsFromPoint(clientX, clientY).includes(cover);
}

/** What is to be seen in the middle of an element. */
function findTop(element: Element): Element | null {
  const { left, top, width, height } = element.getBoundingClientRect();
  return document.elementFromPoint(left + width / 2, top + height / 2);
}

function isOnBar({ offsetX, offsetY }: MouseEvent, { clientWidth, clientHeight }: Element) {
  return offsetX > clientWidth || offsetY > clientHeight;
}
