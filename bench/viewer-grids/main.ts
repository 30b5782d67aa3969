import type { GridPage } from "../grids/main.ts";

interface Contestant {
  show(element: HTMLElement): void;
  openFirst(): void;
}

const contestant: Contestant =
  location.hash === "#orvane" ? await import("./orvane.tsx") : await import("./ag.mjs");

/** The milliseconds until a text is on the screen. */
async function waitFor(act: () => void, text: string): Promise<number> {
  const start = performance.now();
  act();
  while (!document.querySelector("#grid")?.textContent?.includes(text)) await nextFrame();
  // The frame that holds the cells is over when the one after it begins.
  await nextFrame();
  return performance.now() - start;
}

const nextFrame = () => new Promise(requestAnimationFrame);

Reflect.set(globalThis, "gridPage", {
  show: () =>
    waitFor(() => {
      const element = document.querySelector<HTMLElement>("#grid");
      if (element) contestant.show(element);
    }, "Customer 0001"),
  open: () => waitFor(contestant.openFirst, "Below 0"),
} satisfies GridPage);
