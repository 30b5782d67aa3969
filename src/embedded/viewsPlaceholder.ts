import type { PageEvents } from "./host/hostPage.ts";

/*
 * Pages create and mount views as soon as the loader has run, before the real views have loaded. Until then,
 * `createView` returns placeholders, which are replaced when the views arrive. The functions themselves are
 * never replaced, because pages may have stored them.
 */

type Views = typeof EmbeddedViews;

/** The main script fires this event when the global `EmbeddedViews` contains the real views. */
const READY_EVENT = "embeddedviewsready";

const placeholderCreators = new WeakMap<object, (views: Views) => unknown>();

function createPlaceholder(createReal: (views: Views) => unknown): object {
  const placeholder = {};
  placeholderCreators.set(placeholder, createReal);
  return placeholder;
}

/** Returns the real view for a placeholder, and anything else unchanged. */
function resolvePlaceholder(views: Views, value: unknown): never {
  return (placeholderCreators.get(value as object)?.(views) ?? value) as never;
}

/** A view that will be mounted as soon as the real views have loaded. */
interface AwaitedView {
  readonly view: unknown;
  /** Records the events that the page fires before the view is mounted. */
  readonly missedEvents: MissedEventRecorder;
}

/** Returns the object that pages find as `EmbeddedViews` until the real views have loaded. */
export function createViewsPlaceholder(viewsLoaded: Promise<Views>): Views {
  let views: Views | undefined;
  const awaitedViews = new Map<Element, AwaitedView>();
  const stopAwaiting = (target: Element) => {
    awaitedViews.get(target)?.missedEvents.stop();
    awaitedViews.delete(target);
  };

  const createView = (view: unknown, properties: never, ...children: unknown[]) => {
    const createRealView = (loadedViews: Views) =>
      loadedViews.createView(
        resolvePlaceholder(loadedViews, view),
        properties,
        ...children.map((child) => resolvePlaceholder(loadedViews, child)),
      );
    return views ? createRealView(views) : createPlaceholder(createRealView);
  };
  const mount = (view: unknown, target: Element) => {
    if (views) return views.mount(resolvePlaceholder(views, view), target);
    const { missedEvents = new MissedEventRecorder() } = awaitedViews.get(target) ?? {};
    awaitedViews.set(target, { view, missedEvents });
  };
  const unmount = (target: Element) => (views ? views.unmount(target) : stopAwaiting(target));
  const permanentFunctions = { createView, mount, unmount } as unknown as Views;

  const replacePlaceholders = () => {
    // The page may load the views twice, from different addresses. Keep the first ones.
    const loadedViews = views ?? globalThis.EmbeddedViews;
    views = loadedViews;
    globalThis.EmbeddedViews = { ...loadedViews, ...permanentFunctions };
    for (const [target, { view, missedEvents }] of awaitedViews) {
      stopAwaiting(target);
      try {
        loadedViews.mount(resolvePlaceholder(loadedViews, view), target, missedEvents.latestEvents);
      } catch (error) {
        reportError(error);
      }
    }
  };
  // Capturing listeners run first, so this one runs before those of the page.
  addEventListener(READY_EVENT, replacePlaceholders, { capture: true });

  const findView = (loadedViews: Views, name: string | symbol) =>
    Reflect.get({ ...loadedViews.states, ...loadedViews.containers, ...loadedViews.dialogs }, name);
  const viewsByName = new Proxy(
    {},
    {
      get: (_, name) =>
        views
          ? findView(views, name)
          : createPlaceholder((loadedViews) => findView(loadedViews, name)),
    },
  ) as Views["states"] & Views["containers"] & Views["dialogs"];
  return {
    ...permanentFunctions,
    states: viewsByName,
    containers: viewsByName,
    dialogs: viewsByName,
    applyAnonymousFilter: async (...args) =>
      (views ?? (await viewsLoaded)).applyAnonymousFilter(...args),
    canRemoveFilterItem: (item) => views?.canRemoveFilterItem(item) ?? false,
  };
}

/** Listens to the events for views that are still loading, and keeps the last one of each kind. */
class MissedEventRecorder {
  readonly latestEvents: Partial<PageEvents> = {};
  // The same code as in `findEventBus`. Importing that function would add the code of the views to the
  // loader.
  readonly #bus = globalThis.orvane?.GlobalEvents ?? globalThis.GlobalEvents;
  readonly #stopFunctions: Readonly<Record<keyof PageEvents, () => void>> = {
    dashboardimportchanged: this.#listen("dashboardimportchanged"),
    viewportresized: this.#listen("viewportresized"),
  };

  #listen<Name extends keyof PageEvents>(name: Name): () => void {
    const take = (...event: PageEvents[Name]) => {
      this.latestEvents[name] = event;
    };
    this.#bus?.on?.(name, take);
    return () => this.#bus?.un?.(name, take);
  }

  stop(): void {
    for (const end of Object.values(this.#stopFunctions)) end();
  }
}
