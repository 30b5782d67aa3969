import { type ReactNode, StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { uuid } from "../../shared/core/uuid.ts";
import { MissedEvents } from "./events.ts";
import type { PageEvents } from "./hostPage.ts";
import { keepScrollPositions } from "./keepScrollPositions.ts";
import "./mount.css";

interface Mounted {
  readonly root: Root;
  readonly place: Element;
  readonly missed: Partial<PageEvents>;
}

/**
 * Makes ids unique in the page. The page may also use React, or load our views twice, and each copy of React
 * numbers its ids from the start.
 */
const identifierPrefix = `v${uuid().slice(0, 4)}-`;

/** Creates a React root in an element of the host page. Its ids differ from all others in the page. */
export function makeRoot(place: Element): Root {
  return createRoot(place, { identifierPrefix });
}

const mounted = new WeakMap<Element, Mounted>();

/**
 * Shows a view in an element of the host page. If the view is already there, it gets its new properties and
 * keeps its state. `earlierEvents` are those that the page fired while the view was loading.
 */
export function mount(view: ReactNode, target: Element, told: Partial<PageEvents> = {}): void {
  const { root, place, missed } = mounted.get(target) ?? createMount(target, told);
  // The page may have emptied its element since the last call.
  if (place.parentElement !== target) target.append(place);
  root.render(
    <StrictMode>
      <MissedEvents value={missed}>{view}</MissedEvents>
    </StrictMode>,
  );
}

/** Removes the view from this element, and ends its timers, listeners and requests. */
export function unmount(target: Element): void {
  const { root, place } = mounted.get(target) ?? {};
  mounted.delete(target);
  place?.remove();
  // A view may call the page during rendering, and the page may unmount the view at once. React can't do this
  // while it is rendering.
  queueMicrotask(() => root?.unmount());
}

function createMount(target: Element, missed: Partial<PageEvents>): Mounted {
  const place = makeViewElement();
  keepScrollPositions(place);
  const made = { root: makeRoot(place), place, missed };
  mounted.set(target, made);
  return made;
}

/** Creates the element that surrounds a view. */
export function makeViewElement(): HTMLElement {
  const place = document.createElement("div");
  // Prevents browsers from translating the view. They would replace its text nodes, which React could then no
  // longer update, so that old figures would stay. Some browsers only support the class, and not the
  // attribute.
  place.className = "embedded-view notranslate";
  place.translate = false;
  // With spell checking, iPads type curly quotes, and searches for a name with straight quotes would fail.
  place.spellcheck = false;
  return place;
}
