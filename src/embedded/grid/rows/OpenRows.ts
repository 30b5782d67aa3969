import { type JsonObject, toList } from "../../../shared/core/json.ts";
import type { GridState } from "../state/GridState.ts";
import type { GridRecord } from "../state/swapGrid.ts";
import { GridLine } from "./GridLine.ts";
import type { RowSource } from "./RowSource.ts";
import type { ServerRowStore } from "./ServerRowStore.ts";

/** Stands for no single member. */
const ALL_ROWS = "01";

/** Opens and closes the rows of a grid. The server keeps which stand open. */
export class OpenRows {
  readonly #rows: ServerRowStore;
  readonly #source: RowSource;
  readonly #state: GridState;
  readonly #onColumns: (answer: JsonObject) => void;
  /** The rows that are being asked for, by the line above them. */
  readonly #opening = new Set<GridLine>();

  /** `onColumns` hears of answers, which may bring further columns along. */
  constructor(
    rows: ServerRowStore,
    source: RowSource,
    state: GridState,
    onColumns: (answer: JsonObject) => void,
  ) {
    this.#rows = rows;
    this.#source = source;
    this.#state = state;
    this.#onColumns = onColumns;
  }

  /** The grid begins anew. What is still on its way belongs to rows that are gone. */
  forget(): void {
    this.#opening.clear();
  }

  readonly canOpen = ({ isGroup }: GridLine): boolean =>
    isGroup && !this.#state.gridView.renderHeaders;

  toggle(line: GridLine): void {
    if (line.isOpen) this.close(line);
    else void this.open(line);
  }

  /** A second click while the rows are on their way changes nothing. */
  async open(line: GridLine): Promise<void> {
    if (!this.canOpen(line) || line.isOpen || this.#opening.has(line)) return;
    const isKnown = line.children !== undefined;
    if (!isKnown && !(await this.#load(line))) return;
    line.isOpen = true;
    if (isKnown) this.#source.trackExpansion("expandrow", line.row?.hostcode, listOpenPaths(line));
    this.#rows.update();
  }

  close(line: GridLine): void {
    if (!line.isOpen) return;
    line.isOpen = false;
    this.#source.trackExpansion("collapserow", line.row?.hostcode, [line.pathList]);
    this.#rows.update();
  }

  /** All rows that stand open, also those below closed ones. */
  closeAll(): void {
    const open = this.#rows.lines.filter(({ parent }) => !parent).flatMap(listOpenLines);
    if (open.length === 0) return;
    for (const line of open) line.isOpen = false;
    const paths = open.map(({ pathList }) => pathList);
    this.#source.trackExpansion("collapserow", ALL_ROWS, paths);
    this.#rows.update();
  }

  /** The server keeps which rows stood open. Below another grouping, that no longer holds. */
  openByDefault(lines: readonly GridLine[]): void {
    const { drillOrderChanged, drillOrderChangeStart, lastExpandableDrillOrder } =
      this.#state.widgetData;
    const isRegrouped =
      drillOrderChanged && (drillOrderChangeStart ?? 0) - 1 > (lastExpandableDrillOrder ?? 0);
    if (isRegrouped) return;
    for (const line of lines) {
      const { row } = line;
      if (!row?.expanded || !line.isGroup || !Number.isInteger(row.groupBy)) continue;
      if (row.children) {
        this.#addChildren(line, row.children);
        line.isOpen = true;
      } else void this.open(line);
    }
  }

  /** What stands below these rows is of another grouping now. */
  reopen(): void {
    const level = (this.#state.widgetData.drillOrderChangeStart ?? 0) - 1;
    const stale = this.#rows.lines.filter(({ row }) => row?.groupBy === level);
    for (const line of stale) {
      const { isOpen, row = {} } = line;
      const { children: _stale, ...others } = row;
      Object.assign(line, { row: others, children: undefined, isOpen: false });
      if (isOpen) void this.open(line);
    }
    this.#rows.update();
  }

  /** Gives the line the rows below it, from the server if it has not sent them along. */
  async #load(line: GridLine): Promise<boolean> {
    const { row } = line;
    if (row?.children) {
      this.#addChildren(line, row.children);
      return true;
    }
    this.#opening.add(line);
    const answer = await this.#source.loadChildren(line);
    // Meanwhile the grid may have begun anew.
    if (!this.#opening.delete(line) || !answer) return false;
    this.#onColumns(answer);
    this.#addChildren(line, toList(answer.children));
    return true;
  }

  #addChildren(line: GridLine, rows: readonly GridRecord[]): void {
    line.children = rows.map((row, index) => new GridLine(index, row, line));
    this.openByDefault(line.children);
  }
}

function listOpenLines(line: GridLine): readonly GridLine[] {
  const below = (line.children ?? []).flatMap(listOpenLines);
  return line.isOpen ? [line, ...below] : below;
}

/** Its own path, and those of all open rows below it. */
function listOpenPaths(line: GridLine): readonly GridLine["pathList"][] {
  const below = (line.children ?? []).filter(({ isOpen }) => isOpen).flatMap(listOpenPaths);
  return [line.pathList, ...below];
}
