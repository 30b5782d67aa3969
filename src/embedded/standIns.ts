import type { PageEvents } from "./host/hostPage.ts";

/*
 * Pages create and mount views as soon as the loader has run, before the real views have loaded. Until then,
 * `createView` returns placeholders, which are replaced when the views arrive. The functions themselves are
 * never replaced, because pages may have stored them.
 */

type Views = typeof EmbeddedViews;

/** The main script fires this event when the global `EmbeddedViews` contains the real views. */
const READY = "embeddedviewsready";

const makers = new WeakMap<object, (views: Views) => unknown>();

function makeStandIn(make: (views: Views) => unknown): object {
  const standIn = {};
  makers.set(standIn, make);
  return standIn;
}

/** Returns the real view for a placeholder, and anything else unchanged. */
function resolveStandIn(views: Views, given: unknown): never {
  return (makers.get(given as object)?.(views) ?? given) as never;
}

/** A view that will be mounted as soon as the real views have loaded. */
interface AwaitedView {
  readonly view: unknown;
  /** Records the events that the page fires before the view is mounted. */
  readonly missed: PageListener;
}

/** Returns the object that pages find as `EmbeddedViews` until the real views have loaded. */
export function makeViewsStandIn(coming: Promise<Views>): Views {
  let views: Views | undefined;
  const awaited = new Map<Element, AwaitedView>();
  const drop = (target: Element) => {
    awaited.get(target)?.missed.end();
    awaited.delete(target);
  };

  const createView = (view: unknown, properties: never, ...children: unknown[]) => {
    const make = (come: Views) =>
      come.createView(
        resolveStandIn(come, view),
        properties,
        ...children.map((child) => resolveStandIn(come, child)),
      );
    return views ? make(views) : makeStandIn(make);
  };
  const mount = (view: unknown, target: Element) => {
    if (views) return views.mount(resolveStandIn(views, view), target);
    const { missed = new PageListener() } = awaited.get(target) ?? {};
    awaited.set(target, { view, missed });
  };
  const unmount = (target: Element) => (views ? views.unmount(target) : drop(target));
  const lasting = { createView, mount, unmount } as unknown as Views;

  const take = () => {
    // The page may load the views twice, from different addresses. Keep the first ones.
    const come = views ?? globalThis.EmbeddedViews;
    views = come;
    globalThis.EmbeddedViews = { ...come, ...lasting };
    for (const [target, { view, missed }] of awaited) {
      drop(target);
      try {
        come.mount(resolveStandIn(come, view), target, missed.latest);
      } catch (error) {
        reportError(error);
      }
    }
  };
  // Capturing listeners run first, so this one runs before those of the page.
  addEventListener(READY, take, { capture: true });

  const lookUp = (come: Views, name: string | symbol) =>
    Reflect.get({ ...come.states, ...come.containers, ...come.dialogs }, name);
  const named = new Proxy(
    {},
    { get: (_, name) => (views ? lookUp(views, name) : makeStandIn((come) => lookUp(come, name))) },
  ) as Views["states"] & Views["containers"] & Views["dialogs"];
  return {
    ...lasting,
    states: named,
    containers: named,
    dialogs: named,
    applyAnonymousFilter: async (...given) =>
      (views ?? (await coming)).applyAnonymousFilter(...given),
    canRemoveFilterItem: (item) => views?.canRemoveFilterItem(item) ?? false,
  };
}

/** Listens to the events for views that are still loading, and keeps the last one of each kind. */
class PageListener {
  readonly latest: Partial<PageEvents> = {};
  // Repeats `findEventBus` of the views: importing it would add the views' code to the loader.
  readonly #bus = globalThis.orvane?.GlobalEvents ?? globalThis.GlobalEvents;
  readonly #ends: Readonly<Record<keyof PageEvents, () => void>> = {
    dashboardimportchanged: this.#listen("dashboardimportchanged"),
    viewportresized: this.#listen("viewportresized"),
  };

  #listen<Name extends keyof PageEvents>(name: Name): () => void {
    const take = (...event: PageEvents[Name]) => {
      this.latest[name] = event;
    };
    this.#bus?.on?.(name, take);
    return () => this.#bus?.un?.(name, take);
  }

  end(): void {
    for (const end of Object.values(this.#ends)) end();
  }
}
