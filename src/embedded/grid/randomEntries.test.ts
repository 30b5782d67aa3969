import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRandom } from "../../../tests/createRandom.ts";
import { isObject, type JsonObject, toList } from "../../shared/core/json.ts";
import { GridCursor } from "../../shared/grid-cells/GridCursor.ts";
import { GridKeys } from "./drawing/GridKeys.ts";
import type { GridPanes } from "./drawing/GridPanes.ts";
import type { GridCell } from "./GridCell.ts";
import { findOrCreateGrid, type GridWidget } from "./GridWidget.ts";
import {
  copy,
  flushPromises,
  GridModel,
  MEMBERS,
  type RequestOutcome,
  SlowConnection,
} from "./modelFixture.ts";
import { QuietRecord } from "./recordFixture.ts";

const SEEDS = 75;
const FIGURES = 40;
const LISTERS = 30;
const LISTS = 4;
/** Longer than rows must be visible before the grid requests them. */
const LOOK_MS = 150;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  vi.stubGlobal("Element", class {});
  vi.stubGlobal("Node", class {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

interface Post {
  readonly body: JsonObject;
  answer: JsonObject | undefined;
  settle(answer: object): void;
}

/** Simulates a connection on which figures and answers overtake each other. */
class SlowFigures {
  readonly #enter: (figure: JsonObject) => JsonObject;
  #posts: readonly Post[] = [];

  constructor(enter: (figure: JsonObject) => JsonObject) {
    this.#enter = enter;
  }

  get length(): number {
    return this.#posts.length;
  }

  readonly fetch = (_: string, { body }: { readonly body: string }): Promise<object> =>
    new Promise((resolve) => {
      this.#posts = [
        ...this.#posts,
        { body: JSON.parse(body), answer: undefined, settle: resolve },
      ];
    });

  process(place: number): void {
    const post = this.#posts[place];
    if (post) post.answer ??= copy(this.#enter(post.body));
  }

  deliver(place: number): void {
    const post = this.#posts[place];
    if (!post) return;
    this.process(place);
    this.#posts = this.#posts.filter((other) => other !== post);
    const text = JSON.stringify(post.answer);
    post.settle({ ok: true, status: 200, text: async () => text });
  }
}

/** A cell as `GridCursor` needs it. */
interface DrawnCell extends GridCell {
  readonly setAttribute: () => void;
  readonly removeAttribute: (name: string) => void;
}

/** Handles the keys of a grid without a page. `look` simulates that the cells are drawn. */
function simulateKeys(grid: GridWidget) {
  let framed: DrawnCell | undefined;
  const draw = (row: number, column: number): DrawnCell | undefined => {
    const line = grid.rows.lines[row];
    const { def } = grid.columns.shownColumns[column] ?? {};
    if (!line || !def) return undefined;
    const cell: DrawnCell = {
      line,
      def,
      isTotal: false,
      setAttribute: () => {
        framed = cell;
      },
      removeAttribute: (name) => {
        if (name === "data-current") framed = undefined;
      },
    };
    return cell;
  };
  const drawn = { ariaOrder: { getOrCreateId: () => "" }, rowsInView: 5, onDrawn: () => undefined };
  const panes = {
    elementAt: draw,
    findCell: (cell: unknown) => cell,
    cells: { reveal: () => undefined },
    get rowCount() {
      return grid.rows.lines.length;
    },
  };
  const scroller = Object.assign(new EventTarget(), {
    matches: () => false,
    setAttribute: () => undefined,
    removeAttribute: () => undefined,
  });
  const keys = new GridKeys(grid, panes as unknown as GridPanes);
  const cursor = new GridCursor(keys, drawn as never);
  cursor.attach(scroller as unknown as HTMLElement);
  scroller.dispatchEvent(new Event("focusin"));
  const press = (key: string) => {
    const modifiers = { ctrlKey: false, altKey: false, metaKey: false, shiftKey: false };
    const event = { key, repeat: false, ...modifiers };
    const isFor = grid.figureEntry.handleKey(event, cursor);
    if (isFor === "field") grid.figureEntry.changeText(grid.figureEntry.draft?.text + key);
    else if (isFor !== "nobody") cursor.onKeyDown({ ...event, preventDefault: () => undefined });
  };
  return {
    press,
    goTo: cursor.moveToVisibleCell.bind(cursor),
    look: () => drawn.onDrawn(),
    at: () => framed,
  };
}

/** The only events that happen while the user types a list. */
const LIST_EVENTS = ["answer", "answer to a figure", "figures taken", "plan", "scroll"] as const;

type Choose = <Item>(items: readonly Item[]) => Item;

/** A grid and its simulated server. */
class Sheet {
  readonly model: GridModel;
  readonly connection: SlowConnection;
  readonly record: QuietRecord;
  readonly grid: GridWidget;
  readonly keys: ReturnType<typeof simulateKeys>;
  #end: () => void;

  constructor(settings: ConstructorParameters<typeof GridModel>[0], choose: Choose) {
    this.model = new GridModel(settings);
    this.connection = new SlowConnection(this.model, () =>
      choose<RequestOutcome>(["done at once", "done late"]),
    );
    this.record = new QuietRecord(copy(this.model.describe()));
    this.grid = findOrCreateGrid({
      widgetRecord: this.record,
      widgetId: settings.id ?? 1,
      sendRequest: this.connection.sendRequest,
      updateWidget: this.apply,
      invokeApi: (name, ...[answer]) => name === "handleWidgetResponse" && this.apply(answer),
    });
    this.#end = this.grid.mount();
    this.keys = simulateKeys(this.grid);
  }

  readonly apply = (answer: unknown) => void (isObject(answer) && this.record.apply(answer));

  mountAgain(): void {
    this.#end();
    this.#end = this.grid.mount();
  }

  leave(): void {
    this.#end();
  }

  /** The visible members with their figures: in the grid, and at the server. */
  get shown() {
    const shown = this.grid.rows.lines.map(({ row }) => [row?.member, String(row?.own)]);
    const expected = this.model.expected.rows.map(([code]) => {
      return [code, String(this.model.entered[String(code)] ?? "")];
    });
    return [shown, expected];
  }
}

/**
 * Simulates a user who types one figure after the other, without looking at the screen. There are two grids
 * with the same figures.
 */
class RandomUser {
  readonly #random: (limit: number) => number;
  readonly #figures: SlowFigures;
  readonly #possibleEvents: readonly string[];
  readonly sheets: readonly Sheet[];
  #sheet: Sheet;
  readonly log: string[] = [];
  /** For each member, the last figure that was entered and not refused. */
  readonly expected: Record<string, number> = {};
  /** How many messages said that a figure was not saved. */
  #lost = 0;
  /** All messages since the user began the current list. */
  #messages = "";
  readonly #used = new Set<number>();

  constructor(seed: number, isOfLists = false) {
    this.#random = createRandom(seed);
    this.#possibleEvents = isOfLists
      ? [...LIST_EVENTS]
      : Object.keys(this.#events).slice(0, 2 + this.#random(6));
    this.#figures = new SlowFigures((figure) => {
      const answers = this.sheets.map(({ model }) => model.saveFigure(figure));
      const widgets = answers.flatMap((answer) => toList(answer.widgets));
      return widgets.length > 0 ? { widgets } : { ...answers[0] };
    });
    vi.stubGlobal("fetch", this.#figures.fetch);
    vi.stubGlobal("RESOURCES", { FIGURE_NOT_SAVED: "{1} gone" });
    vi.stubGlobal("RuntimeConfig", { getSID: () => `Seed ${seed}` });
    vi.stubGlobal("GlobalEvents", {
      fireEvent: (name: string, event: JsonObject) => {
        if (String(event.msg).endsWith("gone")) this.#lost += 1;
        this.#messages += `\n${event.msg}`;
        if (name !== "processDashboardContext") return;
        for (const widget of toList<JsonObject>(event.widgets)) {
          this.sheets[Number(widget.id) - 1]?.apply(widget);
        }
      },
    });
    const makeSheet = (id: number) => {
      const isEndless = this.#random(2) === 0;
      const isBare = this.#random(2) === 0;
      const isNesting = this.#random(2) === 0;
      const settings = {
        ...{ id, isEndless, isBare, isNesting, hasEntries: true },
        ...(isOfLists && this.#followEntries()),
      };
      this.log.push(JSON.stringify(settings));
      return new Sheet(settings, this.#choose);
    };
    this.#sheet = makeSheet(1);
    this.sheets = [this.#sheet, makeSheet(2)];
  }

  readonly #choose: Choose = (items) => items[this.#random(items.length)] as never;

  readonly #events: Readonly<Record<string, (sheet: Sheet) => unknown>> = {
    answer: ({ connection }) => connection.deliverNext(),
    "answer to a figure": () => this.#figures.deliver(this.#random(this.#figures.length)),
    "figures taken": () => this.#figures.process(this.#random(this.#figures.length)),
    filter: ({ record, model }) =>
      this.#random(4) === 0 && record.apply(copy(model.toggleFilter(false))),
    // With this setting, fewer members might pass than before. The grid would take that for another filter,
    // and move its rows.
    plan: ({ record, model }) =>
      model.settings.passes !== "over 5000" && record.apply(copy(model.togglePlanColumn())),
    "gone from the page": (sheet) => sheet.mountAgain(),
    scroll: ({ grid }) => {
      const first = this.#random(12);
      grid.rows.setVisibleRange(first, first + 6);
      return vi.advanceTimersByTimeAsync(LOOK_MS);
    },
  };

  /** Returns settings by which the entered figures decide which members are shown, and in which order. */
  #followEntries() {
    const codes = MEMBERS.flatMap((code) => [code, `${code}a`, `${code}b`]);
    const entered = Object.fromEntries(codes.map((code) => [code, this.#makeFigure()] as const));
    const passes = this.#choose([undefined, undefined, "first ten", "over 5000"] as const);
    const sort = {
      field: this.#choose(["own", "own", "sales"]),
      direction: this.#choose(["ASC", "DESC"]),
    };
    return { entered, passes, sort };
  }

  /** Whether a message said that the figure, or its first digits, were not saved. */
  hasReported(value: number): boolean {
    return [...this.#messages.matchAll(/\d+/g)].some(([text]) => String(value).startsWith(text));
  }

  /** Returns a figure that was not used before. This shows to which member it was saved. */
  #makeFigure(): number {
    const value = 1 + this.#random(9999);
    if (this.#used.has(value)) return this.#makeFigure();
    this.#used.add(value);
    return value;
  }

  /**
   * Types a figure for each row, in the order that the rows have at the start. Returns the members and their
   * figures.
   */
  async typeList(): Promise<readonly (readonly [code: string, value: number])[]> {
    this.#sheet = this.#choose(this.sheets);
    const { grid, keys } = this.#sheet;
    const group = this.#choose(grid.rows.lines.filter(({ hasChildRows }) => hasChildRows));
    if (group && this.#random(2) === 0) grid.rowExpansion.toggle(group);
    await this.waitUntilIdle();
    this.#messages = "";
    const codes = grid.rows.lines.map(({ row }) => String(row?.hostcode));
    const first = this.#random(codes.length);
    // Other columns may appear before this one.
    const findColumn = () => grid.columns.shownColumns.findIndex(({ def }) => def.colId === "own");
    this.log.push(`list in ${grid.host.widgetId}: ${codes.slice(first)}`);
    keys.goTo({ row: 1 + first, column: findColumn() });
    keys.look();
    const list: (readonly [string, number])[] = [];
    for (const code of codes.slice(first)) {
      const value = this.#makeFigure();
      list.push([code, value]);
      // Some users click on the next row, which has stayed in its place.
      if (this.#random(4) === 0) {
        grid.figureEntry.endFigureKeepingRowOrder();
        keys.goTo({ row: first + list.length, column: findColumn() });
        this.log.push("click");
        await this.#wait();
      }
      for (const key of [...String(value), "ArrowDown"]) {
        const { line } = keys.at() ?? {};
        this.log.push(`${key} for ${code}, at ${line?.row?.hostcode}`);
        keys.press(key);
        const { length } = list;
        grid.rows.setVisibleRange(first + length - 2, first + length + 2);
        await this.#wait();
      }
    }
    return list;
  }

  /**
   * Lets random events happen between two keys. `#possibleEvents` lists the events that this user may have.
   */
  async #wait(): Promise<void> {
    for (let left = this.#random(3); left > 0; left--) {
      const name = this.#choose(this.#possibleEvents);
      const sheet = this.#choose(this.sheets);
      this.log.push(`  ${name} ${await this.#events[name]?.(sheet)}`);
      await flushPromises();
    }
    this.#sheet.keys.look();
  }

  /** Clicks a random cell for figures. Sometimes, expands its row first. */
  #click(): void {
    this.#sheet.grid.figureEntry.endEntry();
    this.#sheet = this.#choose(this.sheets);
    const { grid, keys } = this.#sheet;
    const { rows, columns, rowExpansion } = grid;
    const line = this.#choose(rows.lines);
    if (line?.hasChildRows && this.#random(2) === 0) rowExpansion.toggle(line);
    const column = columns.shownColumns.findIndex(({ def }) => def.colId === "own");
    keys.goTo({ row: 1 + rows.lines.indexOf(line as never), column });
    this.log.push(`click ${line?.row?.hostcode} in ${grid.host.widgetId}`);
    keys.look();
  }

  async enter(): Promise<void> {
    if (this.#random(5) === 0) this.#click();
    await this.#wait();
    const { keys } = this.#sheet;
    const { line, def } = keys.at() ?? {};
    const hostcode = def?.colId === "own" ? line?.row?.hostcode : undefined;
    const lost = this.#lost;
    const value = 1 + this.#random(9999);
    for (const digit of String(value)) {
      this.log.push(`${digit} for ${hostcode}`);
      keys.press(digit);
      await this.#wait();
    }
    const isLeft = this.#random(8) === 0;
    const isSaved = hostcode !== undefined && !isLeft && lost === this.#lost && value % 10 !== 0;
    if (isSaved) this.expected[hostcode] = value;
    const end = isLeft ? "Escape" : "Enter";
    keys.press(end);
    this.log.push(end);
    await this.#wait();
    keys.press("ArrowDown");
  }

  /** Ends the entry of figures, and waits until everything has loaded. */
  async waitUntilIdle(): Promise<void> {
    for (const { grid } of this.sheets) grid.figureEntry.endEntry();
    for (const { grid } of this.sheets) grid.rows.setVisibleRange(0, Number.POSITIVE_INFINITY);
    for (let idle = 0; idle < 3; idle++) {
      const isBusy = this.sheets.some(({ connection }) => connection.isBusy);
      if (isBusy || this.#figures.length > 0) idle = 0;
      for (const { connection } of this.sheets) this.log.push(`rest: ${connection.deliverNext()}`);
      this.#figures.deliver(this.#random(this.#figures.length));
      await vi.advanceTimersByTimeAsync(LOOK_MS);
      await flushPromises();
    }
  }
}

test("whatever happens between two keys, each figure is saved completely for its member, or not at all", async () => {
  for (let seed = 1; seed <= SEEDS; seed++) {
    const user = new RandomUser(seed);
    for (let figure = 1; figure <= FIGURES; figure++) await user.enter();
    await user.waitUntilIdle();
    const message = `Seed ${seed}:\n${user.log.slice(-400).join("\n")}`;
    for (const sheet of user.sheets) {
      expect(sheet.model.entered, message).toEqual(user.expected);
      const [shown, expected] = sheet.shown;
      expect(shown, message).toEqual(expected);
      sheet.leave();
    }
  }
});

test("a list of figures is saved for the rows as they were, even if the server sorts them by these figures", async () => {
  const settings = { isEndless: true, isBare: false, isNesting: false, hasEntries: true };
  const sheet = new Sheet(settings, ([first]) => first as never);
  const { grid, keys, connection, model } = sheet;
  const figures = new SlowFigures((figure) => model.saveFigure(figure));
  vi.stubGlobal("fetch", figures.fetch);
  vi.stubGlobal("GlobalEvents", {
    fireEvent: (_: string, { widgets }: JsonObject) => toList(widgets).forEach(sheet.apply),
  });
  const rest = async () => {
    for (let turn = 0; turn < 12; turn++) {
      grid.rows.setVisibleRange(0, 14);
      connection.deliverNext();
      figures.deliver(0);
      await vi.advanceTimersByTimeAsync(LOOK_MS);
      await flushPromises();
    }
    keys.look();
  };
  /**
   * Types a figure for each row, in the order that the rows have at the start. Returns the figures by member.
   */
  const typeList = async (factor: number) => {
    await rest();
    const list = grid.rows.lines.map(({ row }, index) => {
      return [row?.member, 1 + 10 * ((factor * (index + 1)) % 17)] as const;
    });
    keys.goTo({ row: 1, column: grid.columns.shownColumns.length - 1 });
    for (const [, value] of list) {
      for (const key of [...String(value), "ArrowDown"]) keys.press(key);
      await rest();
    }
    grid.figureEntry.endEntry();
    await rest();
    return Object.fromEntries(list);
  };
  expect(await typeList(5)).toEqual(model.entered);
  void grid.rowLoader.sort({ colId: "own", direction: "desc", isHostCode: false, isUserSet: true });
  expect(await typeList(3)).toEqual(model.entered);
  const [shown, expected] = sheet.shown;
  expect(shown).toEqual(expected);
  sheet.leave();
});

test("each figure of a list is saved for the member in its row, or the user sees a message", async () => {
  for (let seed = 1; seed <= LISTERS; seed++) {
    const user = new RandomUser(seed, true);
    for (let turn = 1; turn <= LISTS; turn++) {
      const list = await user.typeList();
      await user.waitUntilIdle();
      const message = `Seed ${seed}:\n${user.log.slice(-400).join("\n")}`;
      for (const { model, shown } of user.sheets) {
        const saved = Object.entries(model.entered);
        const lost = list.filter(([code, value]) => {
          const members = saved.filter(([, other]) => other === value).map(([member]) => member);
          return members.length > 0 ? members.join() !== code : !user.hasReported(value);
        });
        expect(lost, message).toEqual([]);
        expect(shown[0], message).toEqual(shown[1]);
      }
    }
    for (const sheet of user.sheets) sheet.leave();
  }
});
