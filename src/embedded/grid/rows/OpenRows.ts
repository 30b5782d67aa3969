import { toObject } from "../../../shared/core/json.ts";
import { describeRequest } from "../GridHost.ts";
import type { GridWidget } from "../GridWidget.ts";
import { readRecords } from "../state/readRecords.ts";
import type { GridLine } from "./GridLine.ts";

/** Stands for no single member. */
const ALL_ROWS = "01";

/** Opens and closes the rows of a grid. The server keeps which stand open. */
export class OpenRows {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  readonly canOpen = ({ isGroup }: GridLine): boolean =>
    isGroup && !this.#grid.state.gridView.renderHeaders;

  toggle(line: GridLine): void {
    if (line.isOpen) this.close(line);
    else void this.open(line);
  }

  /** A second click while the rows are on their way changes nothing. */
  async open(line: GridLine): Promise<void> {
    const { row, key } = line;
    if (!row || !this.canOpen(line) || line.isOpen) return;
    if (!row.children) await this.#load(line);
    else if (row.expanded === undefined) {
      // The server has sent them without being asked, and needs no word of it.
      this.#grid.takeRows(new Set([key]), { expanded: true });
    } else {
      const paths = [line.pathList, ...(line.children ?? []).flatMap(listOpenPaths)];
      await this.#mark([line], true, row.hostcode, paths);
    }
  }

  close(line: GridLine): void {
    if (line.isOpen) void this.#mark([line], false, line.row?.hostcode, [line.pathList]);
  }

  /** All rows that stand open, also those below closed ones. */
  closeAll(): void {
    const open = this.#grid.rows.lines.filter(({ parent }) => !parent).flatMap(listOpenLines);
    const paths = open.map(({ pathList }) => pathList);
    if (open.length > 0) void this.#mark(open, false, ALL_ROWS, paths);
  }

  /** The server keeps which rows stood open, and may have left out what is below them. */
  readonly openByDefault = (lines: readonly GridLine[]): void => {
    for (const line of lines) {
      const { isOpen, row, children = [] } = line;
      if (row?.expanded && !row.children) void this.#load(line);
      else if (isOpen) this.openByDefault(children);
    }
  };

  /** What stands below these rows is of another grouping now. */
  reopen(): void {
    const level = (this.#grid.state.widgetData.drillOrderChangeStart ?? 0) - 1;
    const stale = this.#grid.rows.lines.filter(({ row }) => row?.groupBy === level);
    this.#grid.takeRows(new Set(stale.map(({ key }) => key)), { children: undefined });
    this.openByDefault(stale);
  }

  /** Has the server keep that rows are open, or closed. */
  #mark(
    lines: readonly GridLine[],
    expanded: boolean,
    hostcode: string | undefined,
    pathsToUpdateTrackingOn: readonly GridLine["pathList"][],
  ): Promise<boolean> {
    const keys = new Set(lines.map(({ key }) => key));
    const action = expanded ? "expandrow" : "collapserow";
    const isGranted = this.#grid.wishes.add({
      isQuiet: true,
      rows: { keys, expanded },
      describe: () =>
        describeRequest(this.#grid.host, action, { hostcode, pathsToUpdateTrackingOn }),
      take: () => {
        this.#grid.takeRows(keys, { expanded });
        // In another order, they may have come without those below them.
        this.openByDefault(this.#grid.rows.lines.filter(({ key }) => keys.has(key)));
      },
    });
    this.#grid.rows.update();
    return isGranted;
  }

  /** Asks for the rows below one, with the columns that they need. */
  async #load(line: GridLine): Promise<void> {
    const { row, key } = line;
    const { wishes } = this.#grid;
    if (!this.canOpen(line) || wishes.findMark(key, "expanded")) return;
    const keys = new Set([key]);
    const { hostcode, path: pathToExpand } = row ?? {};
    const about = { hostcode, pathToExpand, requestExpansionRows: true };
    await wishes.add({
      isQuiet: true,
      // Where it stands open already, nothing changes.
      isReading: row?.expanded === true,
      rows: { keys, expanded: true },
      // Under a filter, the member may be gone.
      describe: () =>
        this.#grid.findLine(key) ? describeRequest(this.#grid.host, "expandrow", about) : undefined,
      take: ({ children, columns, columnWidths }) => {
        const { headerMap = columns } = toObject(columns);
        const needed = { headers: toObject(headerMap), widths: toObject(columnWidths) };
        this.#grid.state.addColumns(needed);
        this.#grid.takeRows(keys, { expanded: true, children: readRecords(children) });
        this.openByDefault(this.#grid.findLine(key)?.children ?? []);
        this.#grid.followDay();
      },
      // Those of before may hold no more: it is shown closed.
      refuse: () => {
        const isTold = this.#grid.findLine(key)?.row?.children !== undefined;
        if (!isTold) this.#grid.rows.change(keys, { children: undefined });
      },
    });
  }
}

function listOpenLines(line: GridLine): readonly GridLine[] {
  const below = (line.children ?? []).flatMap(listOpenLines);
  return line.isMeantOpen ? [line, ...below] : below;
}

/** Its own path and those of all open rows below it. Nothing for one that is closed. */
function listOpenPaths(line: GridLine): readonly GridLine["pathList"][] {
  if (!line.isOpen) return [];
  return [line.pathList, ...(line.children ?? []).flatMap(listOpenPaths)];
}
