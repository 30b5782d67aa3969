/*
 * Scripts that follow the loader's own in a page run before the views are there. What they name, make
 * and mount by then stands for the real views, and goes on doing so afterwards.
 */

type Views = typeof EmbeddedViews;

const makers = new WeakMap<object, () => unknown>();

function standFor(make: () => unknown): object {
  const standIn = {};
  makers.set(standIn, make);
  return standIn;
}

/** What a stand-in stands for. All else is given back. */
function find(given: unknown): never {
  return (makers.get(given as object)?.() ?? given) as never;
}

/** What the page finds as `EmbeddedViews` until these have come. */
export function standInFor(coming: Promise<Views>): Views {
  let views: Views | undefined;
  // The loader itself hears of a failure.
  const take = (come: Views) => {
    views = { ...come };
    const { createView, mount } = views;
    // Pages may mix what they have named before with what they find now.
    Object.assign(come, {
      createView: (view: unknown, properties: never, ...children: unknown[]) =>
        createView(find(view), properties, ...children.map(find)),
      mount: (view: unknown, target: Element) => mount(find(view), target),
    });
  };
  coming.then(take, () => undefined);
  const named = new Proxy(
    {},
    {
      get: (_, name) =>
        standFor(() =>
          Reflect.get({ ...views?.states, ...views?.containers, ...views?.dialogs }, name),
        ),
    },
  );
  const standIn = {
    states: named,
    containers: named,
    dialogs: named,
    createView: (view: unknown, properties: never, ...children: unknown[]) =>
      standFor(() => views?.createView(find(view), properties, ...children.map(find))),
    mount: (view: unknown, target: Element) =>
      coming.then(({ mount }) => mount(find(view), target)),
    unmount: (target: Element) => coming.then(({ unmount }) => unmount(target)),
    applyAnonymousFilter: (...given: Parameters<Views["applyAnonymousFilter"]>) =>
      coming.then(({ applyAnonymousFilter }) => applyAnonymousFilter(...given)),
    canRemoveFilterItem: (...given: Parameters<Views["canRemoveFilterItem"]>) =>
      views?.canRemoveFilterItem(...given) ?? false,
  };
  return standIn as unknown as Views;
}
