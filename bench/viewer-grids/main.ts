import type { GridPage } from "../grids/main.ts";
import { measureTimeUntilText } from "../measureTimeUntilText.ts";

interface Contestant {
  show(element: HTMLElement): void;
  expandFirst(): void;
}

const contestant: Contestant =
  location.hash === "#orvane" ? await import("./orvane.tsx") : await import("./ag.mjs");

const element = document.querySelector<HTMLElement>("#grid");
if (!element) throw new Error("The page has no element #grid.");

Reflect.set(globalThis, "gridPage", {
  show: () => measureTimeUntilText("Customer 0001", () => contestant.show(element)),
  expandFirst: () => measureTimeUntilText("Below 0", contestant.expandFirst),
} satisfies GridPage);
