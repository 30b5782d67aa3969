import { expect } from "vitest";
import { createRandom } from "../createRandom.ts";
import { type HandPage, type Position, pause } from "./HandPage.ts";
import { type Cells, copyCells, findObstacle, selectAll } from "./inPage.ts";
import { DesktopKeyboard, ScreenKeyboard } from "./keyboards.ts";

/**
 * The time until a finger reaches an element that has appeared, and the length of a tap. Both are random,
 * between these limits.
 */
const REACTION_MS = [300, 400] as const;
const TAP_MS = [60, 120] as const;
const HASTY_TAP_MS = 20;
/** From the start of the first tap to the start of the second. */
const DOUBLE_TAP_MS = 100;
const REACHABLE_TIMEOUT_MS = 30_000;
const LONG_PRESS_MS = 600;
const FINGER_RADIUS_PX = 15;
/**
 * How far from the middle of an element a finger lands, and how far it slips before it is lifted, at most.
 */
const MAX_AIM_ERROR_PX = 8;
const MAX_TREMBLE_PX = 3;
const MOUSE_STEPS = 6;

/**
 * Simulates a person's hand: fingers are wide and tremble, keys repeat while they are held, and a phone's
 * keyboard changes what is typed. Everything random is the same in each run of a test.
 */
export class Hand<Target> {
  readonly #page: HandPage<Target>;
  readonly #randomBelow = createRandom(readSeed());
  readonly #screenKeyboard: ScreenKeyboard;
  readonly #desktopKeyboard: DesktopKeyboard;
  /**
   * Whether the last action was a click. Text is then typed on a desktop keyboard, otherwise on a phone's.
   */
  #isUsingMouse = false;
  #pointer: Position = [0, 0];

  constructor(page: HandPage<Target>) {
    this.#page = page;
    this.#desktopKeyboard = new DesktopKeyboard(page);
    this.#screenKeyboard = new ScreenKeyboard(page, this.#desktopKeyboard, this.#randomBelow);
  }

  /** Waits for the element and taps it. A position is tapped at once, whatever is there. */
  tap(target: Target | Position): Promise<void> {
    return this.#pressFinger(
      target,
      isPosition(target) ? HASTY_TAP_MS : this.#randomBetween(TAP_MS),
    );
  }

  /** Taps twice although one tap is enough, as many people do. With `beside`, the second tap is there. */
  async doubleTap(target: Target | Position, beside?: Position): Promise<void> {
    const position = await this.#findTapPosition(target);
    const downAt = Date.now();
    await this.#pressFinger(position, HASTY_TAP_MS, downAt);
    await pause(DOUBLE_TAP_MS - HASTY_TAP_MS);
    // The second tap always has the same distance in time from the first one, even on a busy machine.
    await this.#pressFinger(beside ?? position, HASTY_TAP_MS, downAt + DOUBLE_TAP_MS);
  }

  /** Makes a long press on an element, or holds a key such as "Enter", which then repeats. */
  hold(target: Target | Position | string, ms = LONG_PRESS_MS): Promise<void> {
    return typeof target === "string"
      ? this.#desktopKeyboard.hold(target, ms)
      : this.#pressFinger(target, ms);
  }

  /**
   * Returns a finger that presses, moves and lifts in separate calls, at exact positions. These are relative
   * to where the element is now, even if it moves later.
   */
  fingerOn(target: Target) {
    const box = this.#page.findBox(target);
    const onPage = async ([left, top]: Position): Promise<Position> => {
      const { x, y } = await box;
      return [x + left, y + top];
    };
    const touch = async (type: "touchStart" | "touchMove", positions: readonly Position[]) =>
      this.#sendTouch(type, await Promise.all(positions.map(onPage)));
    const finger = {
      tap: async (position: Position) => {
        await pause(this.#randomBetween(REACTION_MS));
        await this.tap(await onPage(position));
      },
      /** With a second position, another finger touches the page, too. */
      press: (...positions: readonly Position[]) => touch("touchStart", positions),
      move: (...positions: readonly Position[]) => touch("touchMove", positions),
      lift: () => this.#sendTouch("touchEnd", []),
      drag: async (first: Position, ...others: readonly Position[]) => {
        await finger.press(first);
        for (const position of others) await finger.move(position);
        await finger.lift();
      },
    };
    return finger;
  }

  /**
   * Clicks with a mouse. The pointer moves there from its last position, and slips a little during the click.
   */
  async click(target: Target | Position): Promise<void> {
    this.#isUsingMouse = true;
    const [x, y] = await this.#findTapPosition(target);
    const [fromX, fromY] = this.#pointer;
    for (let step = 1; step <= MOUSE_STEPS; step += 1) {
      const share = step / MOUSE_STEPS;
      await this.#sendMouseEvent("mouseMoved", [
        fromX + (x - fromX) * share,
        fromY + (y - fromY) * share,
      ]);
    }
    const downAt = Date.now();
    await this.#sendMouseEvent("mousePressed", [x, y], downAt);
    const ms = this.#randomBetween(TAP_MS);
    await pause(ms);
    const end = this.#randomNear([x, y], MAX_TREMBLE_PX, MAX_TREMBLE_PX);
    await this.#sendMouseEvent("mouseMoved", end, downAt + ms, 1);
    await this.#sendMouseEvent("mouseReleased", end, downAt + ms);
    this.#pointer = end;
  }

  async fill(field: Target, text: string): Promise<void> {
    await (this.#isUsingMouse ? this.click(field) : this.tap(field));
    await this.#page.run(selectAll, undefined);
    await this.type(text);
  }

  /**
   * Types into the focused element. A phone's keyboard may leave the last word unfinished, or add a space.
   */
  type(text: string): Promise<void> {
    return (this.#isUsingMouse ? this.#desktopKeyboard : this.#screenKeyboard).type(text);
  }

  /** Presses keys one after the other, such as "Enter" or "Shift+Tab". */
  async press(...keys: readonly string[]): Promise<void> {
    const keyboard = this.#isUsingMouse ? this.#desktopKeyboard : this.#screenKeyboard;
    for (const key of keys) await keyboard.press(key);
  }

  /** Pastes cells that were copied in a spreadsheet. */
  async paste(cells: Cells): Promise<void> {
    await this.#page.run(copyCells, cells);
    await this.#desktopKeyboard.paste();
  }

  async #pressFinger(target: Target | Position, ms: number, at?: number): Promise<void> {
    this.#isUsingMouse = false;
    const position = await this.#findTapPosition(target);
    const end = this.#randomNear(position, MAX_TREMBLE_PX, MAX_TREMBLE_PX);
    const downAt = at ?? Date.now();
    // Don't wait until the browser has handled each touch. With a busy page, this would make the tap longer.
    const sent = [this.#sendTouch("touchStart", [position], downAt)];
    await pause(ms);
    sent.push(
      this.#sendTouch("touchMove", [end], downAt + ms),
      this.#sendTouch("touchEnd", [], downAt + ms),
    );
    await Promise.all(sent);
  }

  async #findTapPosition(target: Target | Position): Promise<Position> {
    if (isPosition(target)) return target;
    await this.#waitUntilReachable(target);
    await pause(this.#randomBetween(REACTION_MS));
    const { x, y, width, height } = await this.#page.findBox(target);
    const [farX, farY] = [
      Math.min(MAX_AIM_ERROR_PX, width / 4),
      Math.min(MAX_AIM_ERROR_PX, height / 4),
    ];
    return this.#randomNear([x + width / 2, y + height / 2], farX, farY);
  }

  async #waitUntilReachable(target: Target): Promise<void> {
    const end = Date.now() + REACHABLE_TIMEOUT_MS;
    let obstacle: string | undefined;
    do {
      if (Date.now() > end) throw new Error(`The hand can't reach ${target}: ${obstacle}`);
      obstacle = await this.#page.runWithElement(target, findObstacle);
    } while (obstacle);
  }

  /** Sends a touch with the time at which it should happen. A busy machine may send it later. */
  async #sendTouch(
    type: "touchStart" | "touchMove" | "touchEnd",
    positions: readonly Position[],
    time = Date.now(),
  ) {
    const touchPoints = positions.map((position) => {
      const [x, y] = this.#page.toScreenPosition(position);
      return { x, y, radiusX: FINGER_RADIUS_PX, radiusY: FINGER_RADIUS_PX };
    });
    const timestamp = time / 1000;
    await this.#page.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp });
  }

  async #sendMouseEvent(
    type: "mouseMoved" | "mousePressed" | "mouseReleased",
    position: Position,
    time = Date.now(),
    buttons = 0,
  ) {
    const [x, y] = this.#page.toScreenPosition(position);
    const pressed = type === "mouseMoved" ? {} : ({ button: "left", clickCount: 1 } as const);
    await this.#page.send("Input.dispatchMouseEvent", {
      type,
      x,
      y,
      buttons,
      timestamp: time / 1000,
      ...pressed,
    });
  }

  #randomNear([x, y]: Position, maxX: number, maxY: number): Position {
    return [x + this.#randomBetween([-maxX, maxX]), y + this.#randomBetween([-maxY, maxY])];
  }

  #randomBetween([from, to]: readonly [number, number]): number {
    return from + (this.#randomBelow(1000) / 1000) * (to - from);
  }
}

/** The seed depends only on the name of the test, so that all its runs are the same. */
function readSeed(): number {
  const { currentTestName = "" } = expect.getState();
  return [...currentTestName].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
}

function isPosition(target: unknown): target is Position {
  return Array.isArray(target);
}
