import type { CDPSession } from "playwright";

export type Place = readonly [x: number, y: number];

interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** A page that hands work on. */
export interface Reach<Thing> {
  /** To the browser's developer tools. */
  readonly send: CDPSession["send"];
  /** Runs a function in the page. It knows nothing but what it is given. */
  run<Given, Result>(inPage: (given: Given) => Result, given: Given): Promise<Result>;
  /** Runs one that is about a thing, once that is there. */
  runOn<Result>(thing: Thing, inPage: (element: Element) => Promise<Result>): Promise<Result>;
  boxOf(thing: Thing): Promise<Box>;
  /** Tests of components run in a frame. */
  findOnScreen(place: Place): Place;
}

export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
