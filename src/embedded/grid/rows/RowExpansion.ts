import { toObject } from "../../../shared/core/json.ts";
import { buildWidgetRequest } from "../GridHost.ts";
import type { GridWidget } from "../GridWidget.ts";
import { readRecords } from "../state/readRecords.ts";
import type { GridLine } from "./GridLine.ts";

/** Sent in place of a host code when all rows are collapsed. */
const ALL_ROWS = "01";

/** Expands and collapses the rows of a grid. The server stores which of them are expanded. */
export class RowExpansion {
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

  /** Does nothing if the rows below are already loading, for example after a double click. */
  async open(line: GridLine): Promise<void> {
    const { row, key } = line;
    if (!row || !this.canOpen(line) || line.isOpen) return;
    if (!row.children) await this.#loadChildren(line);
    else if (row.expanded === undefined) {
      // The server has sent the rows below without a request, so it needn't be told that they are shown.
      this.#grid.updateRows(new Set([key]), { expanded: true });
    } else {
      const paths = [line.pathList, ...(line.children ?? []).flatMap(listOpenPaths)];
      await this.#saveExpanded([line], true, row.hostcode, paths);
    }
  }

  close(line: GridLine): void {
    if (line.isOpen) void this.#saveExpanded([line], false, line.row?.hostcode, [line.pathList]);
  }

  /** Collapses all expanded rows, even those below collapsed ones. */
  closeAll(): void {
    const open = this.#grid.rows.lines.filter(({ parent }) => !parent).flatMap(listOpenLines);
    const paths = open.map(({ pathList }) => pathList);
    if (open.length > 0) void this.#saveExpanded(open, false, ALL_ROWS, paths);
  }

  /**
   * Call when rows have loaded. The server stores which of them are expanded, but may have left out the rows
   * below. These are then loaded.
   */
  readonly loadMissingChildren = (lines: readonly GridLine[]): void => {
    for (const line of lines) {
      const { isOpen, row, children = [] } = line;
      if (row?.expanded && !row.children) void this.#loadChildren(line);
      else if (isOpen) this.loadMissingChildren(children);
    }
  };

  /** Call when the grouping has changed below some level. Loads the rows below that level again. */
  reloadRegrouped(): void {
    const level = (this.#grid.state.widgetData.drillOrderChangeStart ?? 0) - 1;
    const stale = this.#grid.rows.lines.filter(({ row }) => row?.groupBy === level);
    this.#grid.updateRows(new Set(stale.map(({ key }) => key)), { children: undefined });
    this.loadMissingChildren(stale);
  }

  /** Makes the server store whether rows are expanded. */
  #saveExpanded(
    lines: readonly GridLine[],
    expanded: boolean,
    hostcode: string | undefined,
    pathsToUpdateTrackingOn: readonly GridLine["pathList"][],
  ): Promise<boolean> {
    const keys = new Set(lines.map(({ key }) => key));
    const action = expanded ? "expandrow" : "collapserow";
    const isGranted = this.#grid.pendingChanges.add({
      isQuiet: true,
      rows: { keys, expanded },
      describe: () =>
        buildWidgetRequest(this.#grid.host, action, { hostcode, pathsToUpdateTrackingOn }),
      take: () => {
        this.#grid.updateRows(keys, { expanded });
        // If the user has sorted the grid since, the rows below may be missing.
        this.loadMissingChildren(this.#grid.rows.lines.filter(({ key }) => keys.has(key)));
      },
    });
    this.#grid.rows.rebuildLines();
    return isGranted;
  }

  /** Loads the rows below a line, and the columns that they need. */
  async #loadChildren(line: GridLine): Promise<void> {
    const { row, key } = line;
    const { pendingChanges } = this.#grid;
    if (!this.canOpen(line) || pendingChanges.findMark(key, "expanded")) return;
    const keys = new Set([key]);
    const { hostcode, path: pathToExpand } = row ?? {};
    const about = { hostcode, pathToExpand, requestExpansionRows: true };
    await pendingChanges.add({
      isQuiet: true,
      // If the row is already expanded, the request changes nothing at the server.
      isReadOnly: row?.expanded === true,
      rows: { keys, expanded: true },
      // If the filters have changed, the member may be gone.
      describe: () =>
        this.#grid.findLine(key)
          ? buildWidgetRequest(this.#grid.host, "expandrow", about)
          : undefined,
      take: ({ children, columns, columnWidths }) => {
        const { headerMap = columns } = toObject(columns);
        const needed = { headers: toObject(headerMap), widths: toObject(columnWidths) };
        this.#grid.state.addColumns(needed);
        this.#grid.updateRows(keys, { expanded: true, children: readRecords(children) });
        this.loadMissingChildren(this.#grid.findLine(key)?.children ?? []);
        this.#grid.reloadIfNewDay();
      },
      // If only outdated rows are known, remove them. The row is then shown as collapsed.
      refuse: () => {
        const isTold = this.#grid.findLine(key)?.row?.children !== undefined;
        if (!isTold) this.#grid.rows.updateRows(keys, { children: undefined });
      },
    });
  }
}

function listOpenLines(line: GridLine): readonly GridLine[] {
  const below = (line.children ?? []).flatMap(listOpenLines);
  return line.isMeantOpen ? [line, ...below] : below;
}

/** Returns the paths of this row and of all expanded rows below it. Empty if the row is collapsed. */
function listOpenPaths(line: GridLine): readonly GridLine["pathList"][] {
  if (!line.isOpen) return [];
  return [line.pathList, ...(line.children ?? []).flatMap(listOpenPaths)];
}
