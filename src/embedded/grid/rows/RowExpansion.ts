import { toObject } from "../../../shared/core/json.ts";
import { buildWidgetRequest } from "../GridHost.ts";
import type { GridWidget } from "../GridWidget.ts";
import { readRows } from "../state/readRows.ts";
import type { GridLine } from "./GridLine.ts";

/** The host code in requests that collapse all rows. */
const ALL_ROWS = "01";

/** Expands and collapses rows. The server stores which rows are expanded. */
export class RowExpansion {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  readonly canExpand = ({ hasChildRows }: GridLine): boolean =>
    hasChildRows && !this.#grid.state.gridView.renderHeaders;

  toggle(line: GridLine): void {
    if (line.isExpanded) this.collapse(line);
    else void this.expand(line);
  }

  /** Does nothing if the rows below are already loading, for example after a double click. */
  async expand(line: GridLine): Promise<void> {
    const { row, key } = line;
    if (!row || !this.canExpand(line) || line.isExpanded) return;
    if (!row.children) await this.#loadChildren(line);
    else if (row.expanded === undefined) {
      // The server has sent the rows below without a request, so it already counts this row as expanded.
      this.#grid.updateRows(new Set([key]), { expanded: true });
    } else {
      const paths = [line.memberPath, ...(line.children ?? []).flatMap(listExpandedPaths)];
      await this.#saveExpanded([line], true, row.hostcode, paths);
    }
  }

  collapse(line: GridLine): void {
    if (line.isExpanded)
      void this.#saveExpanded([line], false, line.row?.hostcode, [line.memberPath]);
  }

  /** Also collapses expanded rows that are below collapsed ones. */
  collapseAll(): void {
    const open = this.#grid.rows.lines.filter(({ parent }) => !parent).flatMap(listExpandedLines);
    const paths = open.map(({ memberPath }) => memberPath);
    if (open.length > 0) void this.#saveExpanded(open, false, ALL_ROWS, paths);
  }

  /**
   * Call when rows have loaded. If the answer contains expanded rows without the rows below them, loads
   * these.
   */
  readonly loadMissingChildren = (lines: readonly GridLine[]): void => {
    for (const line of lines) {
      const { isExpanded, row, children = [] } = line;
      if (row?.expanded && !row.children) void this.#loadChildren(line);
      else if (isExpanded) this.loadMissingChildren(children);
    }
  };

  /** Call when the page has changed the grouping below some level. Reloads the rows below that level. */
  reloadRegroupedRows(): void {
    const level = (this.#grid.state.widgetData.drillOrderChangeStart ?? 0) - 1;
    const outdatedLines = this.#grid.rows.lines.filter(({ row }) => row?.groupBy === level);
    this.#grid.updateRows(new Set(outdatedLines.map(({ key }) => key)), { children: undefined });
    this.loadMissingChildren(outdatedLines);
  }

  /** Makes the server store whether these rows are expanded. */
  #saveExpanded(
    lines: readonly GridLine[],
    expanded: boolean,
    hostcode: string | undefined,
    pathsToUpdateTrackingOn: readonly GridLine["memberPath"][],
  ): Promise<boolean> {
    const keys = new Set(lines.map(({ key }) => key));
    const action = expanded ? "expandrow" : "collapserow";
    const isSaved = this.#grid.pendingChanges.add({
      isQuiet: true,
      rowChange: { keys, expanded },
      buildRequest: () =>
        buildWidgetRequest(this.#grid.host, action, { hostcode, pathsToUpdateTrackingOn }),
      applyAnswer: () => {
        this.#grid.updateRows(keys, { expanded });
        // If the user has sorted the grid during the request, the rows below may be missing.
        this.loadMissingChildren(this.#grid.rows.lines.filter(({ key }) => keys.has(key)));
      },
    });
    this.#grid.rows.rebuildLines();
    return isSaved;
  }

  /** Loads the rows below a line, and the additional columns of these rows. */
  async #loadChildren(line: GridLine): Promise<void> {
    const { row, key } = line;
    const { pendingChanges } = this.#grid;
    if (!this.canExpand(line) || pendingChanges.findRowState(key, "expanded")) return;
    const keys = new Set([key]);
    const { hostcode, path: pathToExpand } = row ?? {};
    const requestFields = { hostcode, pathToExpand, requestExpansionRows: true };
    await pendingChanges.add({
      isQuiet: true,
      // The server already counts the row as expanded, so the request changes nothing there.
      isReadOnly: row?.expanded === true,
      rowChange: { keys, expanded: true },
      // If the filters have changed, the member may no longer exist.
      buildRequest: () =>
        this.#grid.findLine(key)
          ? buildWidgetRequest(this.#grid.host, "expandrow", requestFields)
          : undefined,
      applyAnswer: ({ children, columns, columnWidths }) => {
        const { headerMap = columns } = toObject(columns);
        const needed = { headers: toObject(headerMap), widths: toObject(columnWidths) };
        this.#grid.state.addColumns(needed);
        this.#grid.updateRows(keys, { expanded: true, children: readRows(children) });
        this.loadMissingChildren(this.#grid.findLine(key)?.children ?? []);
        this.#grid.reloadIfNewDay();
      },
      // If only outdated rows are known, remove them, so that the row is shown as collapsed.
      handleFailure: () => {
        const hasCurrentChildren = this.#grid.findLine(key)?.row?.children !== undefined;
        if (!hasCurrentChildren) this.#grid.rows.updateRows(keys, { children: undefined });
      },
    });
  }
}

function listExpandedLines(line: GridLine): readonly GridLine[] {
  const below = (line.children ?? []).flatMap(listExpandedLines);
  return line.shouldBeExpanded ? [line, ...below] : below;
}

/** Returns the paths of this row and of all expanded rows below it. Empty if this row is collapsed. */
function listExpandedPaths(line: GridLine): readonly GridLine["memberPath"][] {
  if (!line.isExpanded) return [];
  return [line.memberPath, ...(line.children ?? []).flatMap(listExpandedPaths)];
}
