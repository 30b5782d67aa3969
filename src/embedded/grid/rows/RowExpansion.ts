import { toObject } from "../../../shared/core/json.ts";
import { buildWidgetRequest } from "../GridHost.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { GroupingChange } from "../state/groupingChange.ts";
import { readRows } from "../state/readRows.ts";
import type { GridLine } from "./GridLine.ts";

/** If a request collapses all rows, it contains this host code instead of that of a member. */
const ALL_ROWS = "01";

/** Expands and collapses rows. The server stores which rows are expanded. */
export class RowExpansion {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  readonly canExpand = ({ hasChildRows }: GridLine): boolean =>
    hasChildRows && !this.#grid.state.viewFlags.renderHeaders;

  toggle(line: GridLine): void {
    if (line.isExpanded) this.collapse(line);
    else void this.expand(line);
  }

  /** Expands a row. Does nothing if the rows below are already loading, for example after a double click. */
  async expand(line: GridLine): Promise<void> {
    const { row, key } = line;
    if (!row || !this.canExpand(line) || line.isExpanded) return;
    if (!row.children) await this.#loadChildren(line);
    else if (row.expanded === undefined) {
      // The server has sent the rows below this one without being asked, so it already counts it as expanded.
      // Only the grid must be updated.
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

  /** Collapses all expanded rows, even those that are hidden because a row above them is collapsed. */
  collapseAll(): void {
    const open = this.#grid.rows.lines.filter(({ parent }) => !parent).flatMap(listExpandedLines);
    const paths = open.map(({ memberPath }) => memberPath);
    if (open.length > 0) void this.#saveExpanded(open, false, ALL_ROWS, paths);
  }

  /**
   * Call when rows have loaded. Some may be expanded, although the answer lacks the rows below them. This
   * loads these rows.
   */
  readonly loadMissingChildren = (lines: readonly GridLine[]): void => {
    for (const line of lines) {
      const { isExpanded, row, children = [] } = line;
      if (row?.expanded && !row.children) void this.#loadChildren(line);
      else if (isExpanded) this.loadMissingChildren(children);
    }
  };

  /**
   * Call when the host page has changed how members are grouped from some level on. Loads the rows below that
   * level again.
   */
  reloadRegroupedRows({ firstChangedLevel = 0 }: GroupingChange): void {
    const outdatedLines = this.#grid.rows.lines.filter(
      ({ row }) => row?.groupBy === firstChangedLevel - 1,
    );
    this.#grid.updateRows(new Set(outdatedLines.map(({ key }) => key)), { children: undefined });
    this.loadMissingChildren(outdatedLines);
  }

  /** Sends to the server whether these rows are expanded, because it stores this. */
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
      acceptsAnyAnswer: true,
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
    if (!this.canExpand(line) || pendingChanges.findPendingRowState(key, "expanded")) return;
    const keys = new Set([key]);
    const { hostcode, path: pathToExpand } = row ?? {};
    const requestFields = { hostcode, pathToExpand, requestExpansionRows: true };
    await pendingChanges.add({
      isQuiet: true,
      // If the server already counts the row as expanded, the request only loads data.
      isReadOnly: row?.expanded === true,
      rowChange: { keys, expanded: true },
      // Don't send the request if the member no longer exists, for example because the filters have changed.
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
        this.#grid.reloader.reloadIfNewDay();
      },
      // If the rows below are outdated and can't be loaded again, remove them. The row is then shown as
      // collapsed.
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
