import { timeUntil } from "../timeUntil.ts";
import { makeData } from "./data.ts";

type Show = (element: HTMLElement, data: ReturnType<typeof makeData>) => void;

/** What the measurement finds in the page, as `gridPage`. */
export interface GridPage {
  /** Shows the grid, and gives the milliseconds until its cells are on the screen. */
  show(): Promise<number>;
  /** Opens the first member, and gives the milliseconds until its rows are on the screen. */
  open?(): Promise<number>;
}

const { show }: { show: Show } =
  location.hash === "#orvane" ? await import("./orvane.tsx") : await import("./ag.mjs");
const data = makeData();

const element = document.querySelector<HTMLElement>("#grid");
if (!element) throw new Error("The page has no place for a grid.");

Reflect.set(globalThis, "gridPage", {
  show: () => timeUntil("Customer 0001", () => show(element, data)),
} satisfies GridPage);
