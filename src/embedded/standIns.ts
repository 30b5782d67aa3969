import type { PageEvents } from "./host/hostPage.ts";

/*
 * Pages name, make and mount views as soon as the loader's own script has run, which is before these
 * have come, and go on with what they have named. So a page has one `createView` and one `mount` for
 * as long as it lives. What it gets from them at first stands for the real view until that is drawn.
 */

type Views = typeof EmbeddedViews;

/** The main script says so once the real views stand in the global. */
const READY = "embeddedviewsready";

const makers = new WeakMap<object, (views: Views) => unknown>();

function standFor(make: (views: Views) => unknown): object {
  const standIn = {};
  makers.set(standIn, make);
  return standIn;
}

/** What a stand-in stands for. All else is given back. */
function find(views: Views, given: unknown): never {
  return (makers.get(given as object)?.(views) ?? given) as never;
}

/** What is mounted in an element of the page as soon as it can be. */
interface Awaited {
  readonly view: unknown;
  /** What the page has told it meanwhile. */
  readonly missed: PageListener;
}

/** What the page finds as `EmbeddedViews` until these have come. */
export function standInFor(coming: Promise<Views>): Views {
  let views: Views | undefined;
  const awaited = new Map<Element, Awaited>();
  const drop = (target: Element) => {
    awaited.get(target)?.missed.end();
    awaited.delete(target);
  };

  const createView = (view: unknown, properties: never, ...children: unknown[]) => {
    const make = (come: Views) =>
      come.createView(find(come, view), properties, ...children.map((child) => find(come, child)));
    return views ? make(views) : standFor(make);
  };
  const mount = (view: unknown, target: Element) => {
    if (views) return views.mount(find(views, view), target);
    const { missed = new PageListener() } = awaited.get(target) ?? {};
    awaited.set(target, { view, missed });
  };
  const unmount = (target: Element) => (views ? views.unmount(target) : drop(target));
  const lasting = { createView, mount, unmount } as unknown as Views;

  const take = () => {
    // A page may load the views twice, under addresses of their own. Those that it has stay.
    const come = views ?? globalThis.EmbeddedViews;
    views = come;
    globalThis.EmbeddedViews = { ...come, ...lasting };
    for (const [target, { view, missed }] of awaited) {
      drop(target);
      try {
        come.mount(find(come, view), target, missed.latest);
      } catch (error) {
        reportError(error);
      }
    }
  };
  // Before any script of the page hears of it.
  addEventListener(READY, take, { capture: true });

  const lookUp = (come: Views, name: string | symbol) =>
    Reflect.get({ ...come.states, ...come.containers, ...come.dialogs }, name);
  const named = new Proxy(
    {},
    { get: (_, name) => (views ? lookUp(views, name) : standFor((come) => lookUp(come, name))) },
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

/** Hears what the page tells views by events, of which the last of each kind counts. */
class PageListener {
  readonly latest: Partial<PageEvents> = {};
  // The views find it so, too. A file that both load would bring all of them along.
  readonly #bus = globalThis.orvane?.GlobalEvents ?? globalThis.GlobalEvents;
  readonly #ends: Readonly<Record<keyof PageEvents, () => void>> = {
    dashboardimportchanged: this.#hear("dashboardimportchanged"),
    viewportresized: this.#hear("viewportresized"),
  };

  #hear<Name extends keyof PageEvents>(name: Name): () => void {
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
