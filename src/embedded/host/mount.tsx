import { type ReactNode, StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { uuid } from "../../shared/core/uuid.ts";
import { MissedEvents } from "./events.ts";
import type { PageEvents } from "./hostPage.ts";
import { preserveScrollOnMove } from "./preserveScrollOnMove.ts";
import "./mount.css";

interface MountedView {
  readonly root: Root;
  readonly viewElement: Element;
  readonly missedEvents: Partial<PageEvents>;
}

/**
 * Makes ids unique in the page. The page may also use React, or load our views twice, and each copy of React
 * numbers its ids from the start.
 */
const identifierPrefix = `v${uuid().slice(0, 4)}-`;

/** Creates a React root in an element of the host page. Its ids differ from all others in the page. */
export function createViewRoot(element: Element): Root {
  return createRoot(element, { identifierPrefix });
}

const mounted = new WeakMap<Element, MountedView>();

/**
 * Shows a view in an element of the host page. If the view is already there, it gets its new properties and
 * keeps its state. `earlierEvents` are those that the page fired while the view was loading.
 */
export function mount(
  view: ReactNode,
  target: Element,
  earlierEvents: Partial<PageEvents> = {},
): void {
  const { root, viewElement, missedEvents } =
    mounted.get(target) ?? createMount(target, earlierEvents);
  // The page may have emptied its element since the last call.
  if (viewElement.parentElement !== target) target.append(viewElement);
  root.render(
    <StrictMode>
      <MissedEvents value={missedEvents}>{view}</MissedEvents>
    </StrictMode>,
  );
}

/** Removes the view from this element, and ends its timers, listeners and requests. */
export function unmount(target: Element): void {
  const { root, viewElement } = mounted.get(target) ?? {};
  mounted.delete(target);
  viewElement?.remove();
  // A view may call the page during rendering, and the page may unmount the view at once. React can't do this
  // while it is rendering.
  queueMicrotask(() => root?.unmount());
}

function createMount(target: Element, missedEvents: Partial<PageEvents>): MountedView {
  const viewElement = createViewElement();
  preserveScrollOnMove(viewElement);
  const mountedView = { root: createViewRoot(viewElement), viewElement, missedEvents };
  mounted.set(target, mountedView);
  return mountedView;
}

/** Creates the element that surrounds a view. */
export function createViewElement(): HTMLElement {
  const element = document.createElement("div");
  // Prevents browsers from translating the view. They would replace its text nodes, which React could then no
  // longer update, so that old figures would stay. Some browsers only support the class, and not the
  // attribute.
  element.className = "embedded-view notranslate";
  element.translate = false;
  // With spell checking, iPads type curly quotes, and searches for a name with straight quotes would fail.
  element.spellcheck = false;
  return element;
}
