import { measureTimeUntilText } from "../measureTimeUntilText.ts";
import { makeData } from "./data.ts";

type Show = (element: HTMLElement, data: ReturnType<typeof makeData>) => void;

/** The functions that the benchmark calls in the page, where they are stored as `gridPage`. */
export interface GridPage {
  /** Shows the grid. Returns the milliseconds until its cells are visible. */
  show(): Promise<number>;
  /** Expands the first member. Returns the milliseconds until its rows are visible. */
  expandFirst?(): Promise<number>;
}

const { show }: { show: Show } =
  location.hash === "#orvane" ? await import("./orvane.tsx") : await import("./ag.mjs");
const data = makeData();

const element = document.querySelector<HTMLElement>("#grid");
if (!element) throw new Error("The page has no element #grid.");

Reflect.set(globalThis, "gridPage", {
  show: () => measureTimeUntilText("Customer 0001", () => show(element, data)),
} satisfies GridPage);
