import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRandom } from "../../../tests/createRandom.ts";
import { toObject } from "../../shared/core/json.ts";
import { changeGrid } from "./changeGrid.ts";
import { flattenColumns } from "./columns/ColumnDef.ts";
import { saveColumnMove } from "./columns/saveColumnMove.ts";
import { findOrCreateGrid, type GridWidget } from "./GridWidget.ts";
import {
  copy,
  flushPromises,
  GridModel,
  type RequestOutcome,
  SlowConnection,
} from "./modelFixture.ts";
import { GridPages } from "./paging/GridPages.ts";
import { QuietRecord } from "./recordFixture.ts";
import type { GridLine } from "./rows/GridLine.ts";

const SEEDS = 50;
const BURSTS = 16;
const MAX_STEPS = 4;
const MAX_ANSWERS = 400;
/** Longer than rows must be visible before the grid requests them. */
const LOOK_MS = 150;

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

const OUTCOMES: readonly RequestOutcome[] = [
  "refused",
  "lost",
  "done at once",
  "done at once",
  "done late",
  "done late",
];

interface Opened {
  readonly model: GridModel;
  readonly connection: SlowConnection;
  readonly record: QuietRecord;
  readonly grid: GridWidget;
  /** Removes the grid from the page. */
  readonly end: () => void;
}

/** Simulates a user who doesn't wait for answers, on a page that changes the grid, too. */
class RandomUser {
  readonly #random: (limit: number) => number;
  readonly log: string[] = [];
  #opened: Opened;
  #hasFailed = false;
  /** The checkboxes that the user has clicked, until something else may have changed them. */
  #ticks = new Map<string, boolean>();

  constructor(seed: number) {
    this.#random = createRandom(seed);
    this.#opened = this.#open();
  }

  #open(): Opened {
    const settings = {
      isEndless: this.#random(3) === 0,
      isBare: this.#random(2) === 0,
      isNesting: this.#random(2) === 0,
    };
    this.log.push(`open ${JSON.stringify(settings)}`);
    const model = new GridModel(settings);
    const connection = new SlowConnection(model, this.#chooseFate);
    const record = new QuietRecord(copy(model.describe()));
    return { model, connection, record, ...this.#mount(record, connection) };
  }

  /**
   * Never lets two requests in a row fail. Otherwise, the grid could never find out what the server has done.
   */
  readonly #chooseFate = (): RequestOutcome => {
    const outcome = OUTCOMES[this.#random(OUTCOMES.length)] ?? "refused";
    const isFailure = outcome === "refused" || outcome === "lost";
    this.#hasFailed = isFailure && !this.#hasFailed;
    return isFailure && !this.#hasFailed ? "done late" : outcome;
  };

  #mount(record: QuietRecord, line: SlowConnection) {
    const apply = (answer: unknown) => void record.apply(answer as object);
    const grid = findOrCreateGrid({
      widgetRecord: record,
      widgetId: 1,
      sendRequest: line.sendRequest,
      updateWidget: apply,
      invokeApi: (name, ...[answer]) => name === "handleWidgetResponse" && apply(answer),
    });
    return { grid, end: grid.mount() };
  }

  readonly #steps: Readonly<Record<string, () => unknown>> = {
    sort: () => {
      const { grid } = this.#opened;
      const defs = flattenColumns(grid.columns.defs).filter(({ colId }) =>
        /sales|stock/.test(colId),
      );
      const def = defs[this.#random(defs.length)];
      if (def) grid.toggleSort(def);
      return def?.colId;
    },
    turn: () => {
      const proxy = new GridPages(this.#opened.grid);
      const page = this.#random(proxy.getPageCount());
      return this.#opened.grid.hasPages && proxy.goToPage(page) && page + 1;
    },
    scroll: () => {
      const first = this.#random(12);
      this.#opened.grid.rows.setVisibleRange(first, first + 3);
      return vi.advanceTimersByTimeAsync(LOOK_MS);
    },
    tick: () => {
      const { grid } = this.#opened;
      const line = this.#choose(({ isChecked }) => isChecked !== undefined);
      if (!line?.row?.hostcode) return "nothing";
      grid.checkedMembers.check(line, !line.isChecked, false);
      this.#ticks.set(line.row.hostcode, line.isChecked === true);
      return line.row.hostcode;
    },
    toggle: () => {
      const line = this.#choose(({ hasChildRows }) => hasChildRows);
      if (line) this.#opened.grid.rowExpansion.toggle(line);
      return line?.row?.hostcode;
    },
    "close all": () => this.#opened.grid.rowExpansion.collapseAll(),
    add: () =>
      void changeGrid(this.#opened.grid, { addedColumnType: "average", dataIndex: "sales" }),
    remove: () => void changeGrid(this.#opened.grid, { removedColumnDataIndex: "average" }),
    move: () => {
      const { grid } = this.#opened;
      const { columns } = grid;
      const [first, second] = columns.defs.filter(({ colId }) => /sales|stock/.test(colId));
      const move = second && columns.moveColumn(second, first);
      if (move) void saveColumnMove(grid, move);
      return second?.colId;
    },
    mark: () =>
      void changeGrid(this.#opened.grid, { dataIndex: "sales" }, { action: "togglegraphmarker" }),
    hide: () => {
      const isHidden = this.#random(2) === 0;
      void this.#opened.grid.setTotalsHidden("hideGridTotals", isHidden);
      return isHidden;
    },
    filter: () => {
      const isWhole = this.#random(2) === 0;
      this.#opened.record.apply(copy(this.#opened.model.toggleFilter(isWhole)));
      return isWhole ? "and tell all" : "";
    },
    plan: () => void this.#opened.record.apply(copy(this.#opened.model.togglePlanColumn())),
    rename: () => void this.#opened.record.apply({ id: 1, title: `Sales ${this.log.length}` }),
    undo: () => {
      this.#ticks.clear();
      this.#opened.record.apply(copy(this.#opened.model.undo()));
    },
    "mount again": () => {
      const { end, record, connection } = this.#opened;
      end();
      this.#opened = { ...this.#opened, ...this.#mount(record, connection) };
    },
    "open anew": () => {
      if (this.#random(4) > 0) return;
      this.#opened.end();
      this.#ticks.clear();
      this.#opened = this.#open();
    },
    answer: () => this.#opened.connection.deliverNext(),
  };

  #choose(isFit: (line: GridLine) => boolean) {
    const lines = this.#opened.grid.rows.lines.filter((line) => line.row && isFit(line));
    return lines[this.#random(lines.length)];
  }

  /** Takes some steps without waiting, and then answers all requests. */
  async play(): Promise<void> {
    this.#ticks.clear();
    this.#opened.connection.hasRefused = false;
    this.log.length = 0;
    const names = Object.keys(this.#steps);
    for (let left = 1 + this.#random(MAX_STEPS); left > 0; left--) {
      const name = names[this.#random(names.length)] ?? "";
      this.log.push(`${name} ${await this.#steps[name]?.()}`);
      await flushPromises();
    }
    await this.#rest();
    // Scroll through the whole grid, so that all rows are loaded.
    const { grid } = this.#opened;
    grid.rows.setVisibleRange(0, Number.POSITIVE_INFINITY);
    grid.rows.retryFailedBlocks();
    await vi.advanceTimersByTimeAsync(LOOK_MS);
    await flushPromises();
    await this.#rest();
  }

  async #rest(): Promise<void> {
    const { connection, grid } = this.#opened;
    for (let left = MAX_ANSWERS; connection.isBusy || grid.rows.hasFailedRows; left--) {
      if (left === 0) throw new Error(`The grid never rests:\n${this.log.join("\n")}`);
      this.log.push(connection.deliverNext());
      if (grid.rows.hasFailedRows) grid.rows.retryFailedBlocks();
      await flushPromises();
    }
  }

  get shown() {
    const { grid } = this.#opened;
    const { left, middle } = grid.columns.sections;
    const columns = [...left.columns, ...middle.columns].map(({ def }) => def.colId);
    const figures = columns.filter((id) => !["member", "share"].includes(id));
    const rows = grid.rows.lines.map(({ row, parent, isChecked, isExpanded }) =>
      parent
        ? [row?.member, row?.share]
        : [row?.member, ...figures.map((id) => row?.[id]), isChecked, isExpanded],
    );
    const totals = grid.listTotals().map((row) => [row.rowId, ...figures.map((id) => row[id])]);
    const { colId: field, direction = "" } = grid.sort ?? {};
    const sort = { field, direction: direction.toUpperCase() };
    const page = grid.hasPages ? grid.state.gridData.pageData?.currentPage : 0;
    const { numCheckedMembers: count, graphIndicators } = grid.state.gridData;
    const marked = toObject(graphIndicators).sales === true;
    return { rows, columns, totals, sort, page, count, marked };
  }

  get expected() {
    return this.#opened.model.expected;
  }

  /** Members whose checkbox doesn't show the user's last click, although the server has refused nothing. */
  get lostTicks(): readonly string[] {
    const { connection, model } = this.#opened;
    if (connection.hasRefused) return [];
    const isLost = ([code, isChecked]: [string, boolean]) =>
      model.checked.includes(code) !== isChecked;
    return [...this.#ticks].filter(isLost).map(([code]) => code);
  }
}

test("after random actions, answers and failures, the grid shows the same as the server", async () => {
  for (let seed = 1; seed <= SEEDS; seed++) {
    const player = new RandomUser(seed);
    for (let burst = 1; burst <= BURSTS; burst++) {
      player.log.push(`-- ${burst}`);
      await player.play();
      const message = `Seed ${seed}:\n${player.log.join("\n")}`;
      expect(player.shown, message).toEqual(player.expected);
      expect(player.lostTicks, message).toEqual([]);
    }
  }
});
