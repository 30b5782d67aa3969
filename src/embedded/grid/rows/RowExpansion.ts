import { toObject } from "../../../shared/core/json.ts";
import { buildWidgetRequest } from "../GridHost.ts";
import type { GridWidget } from "../GridWidget.ts";
import { readRecords } from "../state/readRecords.ts";
import type { GridLine } from "./GridLine.ts";

/** The host code in requests that collapse all rows. */
const ALL_ROWS = "01";

/** Expands and collapses rows. The server stores which rows are expanded. */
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
      // The server has sent the rows below without a request, so it already counts this row as expanded.
      this.#grid.updateRows(new Set([key]), { expanded: true });
    } else {
      const paths = [line.pathList, ...(line.children ?? []).flatMap(listOpenPaths)];
      await this.#saveExpanded([line], true, row.hostcode, paths);
    }
  }

  close(line: GridLine): void {
    if (line.isOpen) void this.#saveExpanded([line], false, line.row?.hostcode, [line.pathList]);
  }

  /** Also collapses expanded rows that are below collapsed ones. */
  closeAll(): void {
    const open = this.#grid.rows.lines.filter(({ parent }) => !parent).flatMap(listOpenLines);
    const paths = open.map(({ pathList }) => pathList);
    if (open.length > 0) void this.#saveExpanded(open, false, ALL_ROWS, paths);
  }

  /**
   * Call when rows have loaded. If the answer contains expanded rows without the rows below them, loads
   * these.
   */
  readonly loadMissingChildren = (lines: readonly GridLine[]): void => {
    for (const line of lines) {
      const { isOpen, row, children = [] } = line;
      if (row?.expanded && !row.children) void this.#loadChildren(line);
      else if (isOpen) this.loadMissingChildren(children);
    }
  };

  /** Call when the page has changed the grouping below some level. Reloads the rows below that level. */
  reloadRegrouped(): void {
    const level = (this.#grid.state.widgetData.drillOrderChangeStart ?? 0) - 1;
    const stale = this.#grid.rows.lines.filter(({ row }) => row?.groupBy === level);
    this.#grid.updateRows(new Set(stale.map(({ key }) => key)), { children: undefined });
    this.loadMissingChildren(stale);
  }

  /** Makes the server store whether these rows are expanded. */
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
        // If the user has sorted the grid during the request, the rows below may be missing.
        this.loadMissingChildren(this.#grid.rows.lines.filter(({ key }) => keys.has(key)));
      },
    });
    this.#grid.rows.rebuildLines();
    return isGranted;
  }

  /** Loads the rows below a line, and the additional columns of these rows. */
  async #loadChildren(line: GridLine): Promise<void> {
    const { row, key } = line;
    const { pendingChanges } = this.#grid;
    if (!this.canOpen(line) || pendingChanges.findMark(key, "expanded")) return;
    const keys = new Set([key]);
    const { hostcode, path: pathToExpand } = row ?? {};
    const about = { hostcode, pathToExpand, requestExpansionRows: true };
    await pendingChanges.add({
      isQuiet: true,
      // The server already counts the row as expanded, so the request changes nothing there.
      isReadOnly: row?.expanded === true,
      rows: { keys, expanded: true },
      // If the filters have changed, the member may no longer exist.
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
      // If only outdated rows are known, remove them, so that the row is shown as collapsed.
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

/** Returns the paths of this row and of all expanded rows below it. Empty if this row is collapsed. */
function listOpenPaths(line: GridLine): readonly GridLine["pathList"][] {
  if (!line.isOpen) return [];
  return [line.pathList, ...(line.children ?? []).flatMap(listOpenPaths)];
}
