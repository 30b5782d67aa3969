import type { CDPSession } from "playwright";

export type Position = readonly [x: number, y: number];

interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** The page that a `Hand` uses. */
export interface HandPage<Target> {
  readonly send: CDPSession["send"];
  /** Runs a function in the page. It can only use its argument, and nothing from outside. */
  run<Argument, Result>(
    inPage: (argument: Argument) => Result,
    argument: Argument,
  ): Promise<Result>;
  /** Waits for the element, and runs a function in the page with it. */
  runWithElement<Result>(
    target: Target,
    inPage: (element: Element) => Promise<Result>,
  ): Promise<Result>;
  findBox(target: Target): Promise<Box>;
  /**
   * Converts a position in the page to one in the window. They differ in tests of components, which run in a
   * frame.
   */
  toScreenPosition(position: Position): Position;
}

export function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
