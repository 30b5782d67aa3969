import { expect } from "vitest";
import { randomFrom } from "../randomFrom.ts";
import { type Cells, copy, findObstacle, selectAll } from "./inPage.ts";
import { DeskKeyboard, ScreenKeyboard } from "./keyboards.ts";
import { type Place, pause, type Reach } from "./Reach.ts";

/**
 * The time until a finger reaches an element that has appeared, and the length of a tap. Both are random,
 * between these limits.
 */
const HEED_MS = [300, 400] as const;
const TAP_MS = [60, 120] as const;
const HASTY_TAP_MS = 20;
/** From the start of the first tap to the start of the second. */
const DOUBLE_TAP_MS = 100;
const PATIENCE_MS = 30_000;
const LONG_PRESS_MS = 600;
const FINGER_RADIUS_PX = 15;
/**
 * How far from the middle of an element a finger lands, and how far it slips before it is lifted, at most.
 */
const AIM_PX = 8;
const TREMBLE_PX = 3;
const MOUSE_STEPS = 6;

/**
 * Simulates a person's hand: fingers are wide and tremble, keys repeat while they are held, and a phone's
 * keyboard changes what is typed. Everything random is the same in each run of a test.
 */
export class Hand<Thing> {
  readonly #reach: Reach<Thing>;
  readonly #chance = randomFrom(readSeed());
  readonly #screenKeyboard: ScreenKeyboard;
  readonly #deskKeyboard: DeskKeyboard;
  /**
   * Whether the last action was a click. Text is then typed on a desktop keyboard, otherwise on a phone's.
   */
  #isAtDesk = false;
  #pointer: Place = [0, 0];

  constructor(reach: Reach<Thing>) {
    this.#reach = reach;
    this.#deskKeyboard = new DeskKeyboard(reach);
    this.#screenKeyboard = new ScreenKeyboard(reach, this.#deskKeyboard, this.#chance);
  }

  /** Waits for the element and taps it. A position is tapped at once, whatever is there. */
  tap(thing: Thing | Place): Promise<void> {
    return this.#press(thing, isPlace(thing) ? HASTY_TAP_MS : this.#between(TAP_MS));
  }

  /** Taps twice although one tap is enough, as many people do. With `beside`, the second tap is there. */
  async doubleTap(thing: Thing | Place, beside?: Place): Promise<void> {
    const place = await this.#aim(thing);
    const downAt = Date.now();
    await this.#press(place, HASTY_TAP_MS, downAt);
    await pause(DOUBLE_TAP_MS - HASTY_TAP_MS);
    // The second tap always has the same distance in time from the first one, even on a busy machine.
    await this.#press(beside ?? place, HASTY_TAP_MS, downAt + DOUBLE_TAP_MS);
  }

  /** Makes a long press on an element, or holds a key such as "Enter", which then repeats. */
  hold(thing: Thing | Place | string, ms = LONG_PRESS_MS): Promise<void> {
    return typeof thing === "string" ? this.#deskKeyboard.hold(thing, ms) : this.#press(thing, ms);
  }

  /**
   * Returns a finger that presses, moves and lifts in separate calls, at exact positions. These are relative
   * to where the element is now, even if it moves later.
   */
  fingerOn(thing: Thing) {
    const box = this.#reach.boxOf(thing);
    const onPage = async ([left, top]: Place): Promise<Place> => {
      const { x, y } = await box;
      return [x + left, y + top];
    };
    const touch = async (type: "touchStart" | "touchMove", places: readonly Place[]) =>
      this.#touch(type, await Promise.all(places.map(onPage)));
    const finger = {
      tap: async (place: Place) => {
        await pause(this.#between(HEED_MS));
        await this.tap(await onPage(place));
      },
      /** With a second position, another finger touches the page, too. */
      press: (...places: readonly Place[]) => touch("touchStart", places),
      move: (...places: readonly Place[]) => touch("touchMove", places),
      lift: () => this.#touch("touchEnd", []),
      drag: async (first: Place, ...others: readonly Place[]) => {
        await finger.press(first);
        for (const place of others) await finger.move(place);
        await finger.lift();
      },
    };
    return finger;
  }

  /**
   * Clicks with a mouse. The pointer moves there from its last position, and slips a little during the click.
   */
  async click(thing: Thing | Place): Promise<void> {
    this.#isAtDesk = true;
    const [x, y] = await this.#aim(thing);
    const [fromX, fromY] = this.#pointer;
    for (let step = 1; step <= MOUSE_STEPS; step += 1) {
      const share = step / MOUSE_STEPS;
      await this.#mouse("mouseMoved", [fromX + (x - fromX) * share, fromY + (y - fromY) * share]);
    }
    const downAt = Date.now();
    await this.#mouse("mousePressed", [x, y], downAt);
    const ms = this.#between(TAP_MS);
    await pause(ms);
    const end = this.#near([x, y], TREMBLE_PX, TREMBLE_PX);
    await this.#mouse("mouseMoved", end, downAt + ms, 1);
    await this.#mouse("mouseReleased", end, downAt + ms);
    this.#pointer = end;
  }

  async fill(field: Thing, text: string): Promise<void> {
    await (this.#isAtDesk ? this.click(field) : this.tap(field));
    await this.#reach.run(selectAll, undefined);
    await this.type(text);
  }

  /**
   * Types into the focused element. A phone's keyboard may leave the last word unfinished, or add a space.
   */
  type(text: string): Promise<void> {
    return (this.#isAtDesk ? this.#deskKeyboard : this.#screenKeyboard).type(text);
  }

  /** Presses keys one after the other, such as "Enter" or "Shift+Tab". */
  async press(...keys: readonly string[]): Promise<void> {
    const keyboard = this.#isAtDesk ? this.#deskKeyboard : this.#screenKeyboard;
    for (const key of keys) await keyboard.press(key);
  }

  /** Pastes cells that were copied in a spreadsheet. */
  async paste(cells: Cells): Promise<void> {
    await this.#reach.run(copy, cells);
    await this.#deskKeyboard.paste();
  }

  async #press(thing: Thing | Place, ms: number, at?: number): Promise<void> {
    this.#isAtDesk = false;
    const place = await this.#aim(thing);
    const end = this.#near(place, TREMBLE_PX, TREMBLE_PX);
    const downAt = at ?? Date.now();
    // Don't wait until the browser has handled each touch. With a busy page, this would make the tap longer.
    const sent = [this.#touch("touchStart", [place], downAt)];
    await pause(ms);
    sent.push(
      this.#touch("touchMove", [end], downAt + ms),
      this.#touch("touchEnd", [], downAt + ms),
    );
    await Promise.all(sent);
  }

  async #aim(thing: Thing | Place): Promise<Place> {
    if (isPlace(thing)) return thing;
    await this.#waitFor(thing);
    await pause(this.#between(HEED_MS));
    const { x, y, width, height } = await this.#reach.boxOf(thing);
    const [farX, farY] = [Math.min(AIM_PX, width / 4), Math.min(AIM_PX, height / 4)];
    return this.#near([x + width / 2, y + height / 2], farX, farY);
  }

  async #waitFor(thing: Thing): Promise<void> {
    const end = Date.now() + PATIENCE_MS;
    let obstacle: string | undefined;
    do {
      if (Date.now() > end) throw new Error(`The hand can't reach ${thing}: ${obstacle}`);
      obstacle = await this.#reach.runOn(thing, findObstacle);
    } while (obstacle);
  }

  /** Sends a touch with the time at which it should happen. A busy machine may send it later. */
  async #touch(
    type: "touchStart" | "touchMove" | "touchEnd",
    places: readonly Place[],
    time = Date.now(),
  ) {
    const touchPoints = places.map((place) => {
      const [x, y] = this.#reach.findOnScreen(place);
      return { x, y, radiusX: FINGER_RADIUS_PX, radiusY: FINGER_RADIUS_PX };
    });
    const timestamp = time / 1000;
    await this.#reach.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp });
  }

  async #mouse(
    type: "mouseMoved" | "mousePressed" | "mouseReleased",
    place: Place,
    time = Date.now(),
    buttons = 0,
  ) {
    const [x, y] = this.#reach.findOnScreen(place);
    const pressed = type === "mouseMoved" ? {} : ({ button: "left", clickCount: 1 } as const);
    await this.#reach.send("Input.dispatchMouseEvent", {
      type,
      x,
      y,
      buttons,
      timestamp: time / 1000,
      ...pressed,
    });
  }

  #near([x, y]: Place, farX: number, farY: number): Place {
    return [x + this.#between([-farX, farX]), y + this.#between([-farY, farY])];
  }

  #between([from, to]: readonly [number, number]): number {
    return from + (this.#chance(1000) / 1000) * (to - from);
  }
}

/** The seed depends only on the name of the test, so that all its runs are the same. */
function readSeed(): number {
  const { currentTestName = "" } = expect.getState();
  return [...currentTestName].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
}

function isPlace(thing: unknown): thing is Place {
  return Array.isArray(thing);
}
