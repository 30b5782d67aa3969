import type { GridPage } from "../grids/main.ts";
import { timeUntil } from "../timeUntil.ts";

interface Contestant {
  show(element: HTMLElement): void;
  openFirst(): void;
}

const contestant: Contestant =
  location.hash === "#orvane" ? await import("./orvane.tsx") : await import("./ag.mjs");

const element = document.querySelector<HTMLElement>("#grid");
if (!element) throw new Error("The page has no element #grid.");

Reflect.set(globalThis, "gridPage", {
  show: () => timeUntil("Customer 0001", () => contestant.show(element)),
  open: () => timeUntil("Below 0", contestant.openFirst),
} satisfies GridPage);
