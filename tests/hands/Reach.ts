import type { CDPSession } from "playwright";

export type Place = readonly [x: number, y: number];

interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** The page that a `Hand` uses. */
export interface Reach<Thing> {
  readonly send: CDPSession["send"];
  /** Runs a function in the page. It can only use its argument, and nothing from outside. */
  run<Given, Result>(inPage: (given: Given) => Result, given: Given): Promise<Result>;
  /** Waits for the element, and runs a function in the page with it. */
  runOn<Result>(thing: Thing, inPage: (element: Element) => Promise<Result>): Promise<Result>;
  boxOf(thing: Thing): Promise<Box>;
  /**
   * Converts a position in the page to one in the window. They differ in tests of components, which run in a
   * frame.
   */
  findOnScreen(place: Place): Place;
}

export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
