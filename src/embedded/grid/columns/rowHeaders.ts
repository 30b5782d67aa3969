import { findHeader } from "../state/findHeader.ts";
import type { GridData } from "../state/GridStateValue.ts";
import type { ServerRow } from "../state/serverGrid.ts";
import { makeColumnDef } from "./buildGridColumnDefs.ts";
import type { ColumnDef } from "./ColumnDef.ts";

export function headerTreeDepth(nodes: readonly Pick<ColumnDef, "children">[] = []): number {
  return Math.max(0, ...nodes.map(({ children }) => 1 + headerTreeDepth(children)));
}

const MENU_ITEMS = ["sortAscending", "sortDescending"].map((name) => ({
  name,
  editor: true,
  viewer: true,
}));

/** Builds the columns that contain the row headers, one for each level of headers. */
export function buildRowHeaderColumnDefs(
  depth: number,
  { rows, byName = "" }: Pick<GridData, "rows" | "byName">,
  grouping: unknown,
  widths: ReadonlyMap<string, number>,
): readonly ColumnDef[] {
  return Array.from({ length: depth }, (_each, index) => {
    const level = index + 1;
    const isLast = level === depth;
    const header = (isLast && findHeader("member", rows)) || {};
    const field = headerFieldOf(level, depth);
    const colId = isLast && grouping === "flatView" ? "member_1" : field;
    const hasMenu = isLast && (grouping === "firstBy" || grouping === "flatView");
    const { dataIndex: _own, ...others } = header;
    const def = makeColumnDef(colId, others);
    return {
      ...def,
      kind: "rowHeader",
      headerName: isLast ? byName : "",
      defaultWidth: Math.max(def.defaultWidth, widths.get(field) ?? 0),
      pinned: "left",
      isLocked: true,
      sortable: false,
      align: "left",
      ...(hasMenu && { menuItems: MENU_ITEMS }),
    };
  });
}

interface RowsWithHeaders extends Pick<GridData, "records" | "rowTotals"> {
  /** The width that the longest header of each level needs, by the id of the column. */
  readonly widths: ReadonlyMap<string, number>;
}

/** A row header and the groups that contain it, from the outermost group to the header itself. */
type HeaderPath = readonly ColumnDef[];

/**
 * Adds the texts of row headers to the rows. The header of a group is only in the first row of the group,
 * together with the number of rows that it spans. If the server sends other rows in between, the header is
 * repeated after them.
 */
export function writeRowHeaders(
  { records, rowTotals }: Pick<GridData, "records" | "rowTotals">,
  defs: readonly ColumnDef[],
  depth: number,
): RowsWithHeaders {
  const paths = new Map<string | undefined, HeaderPath>();
  const widths = new Map<string, number>();
  const levelOf = ({ children }: ColumnDef, place: number) =>
    headerFieldOf(children ? place + 1 : depth, depth);
  const walk = (nodes: readonly ColumnDef[], above: HeaderPath) => {
    for (const def of nodes) {
      const level = levelOf(def, above.length);
      widths.set(level, Math.max(widths.get(level) ?? 0, def.defaultWidth));
      if (def.children) walk(def.children, [...above, def]);
      else paths.set(def.colId, [...above, def]);
    }
  };
  walk(defs, []);

  const pathOf = (row: ServerRow | undefined) => paths.get(row?.rowId) ?? [];
  // Whether the row belongs to this group. Only the headers of groups span several rows. Other headers are
  // repeated in each row.
  const isInGroup = (group: ColumnDef, row: ServerRow | undefined) =>
    group.children !== undefined && pathOf(row).includes(group);
  const write = (rows: readonly ServerRow[]) =>
    rows.map((row, first): ServerRow => {
      const labels = pathOf(row).flatMap((def, place) => {
        if (isInGroup(def, rows[first - 1])) return [];
        let end = first + 1;
        while (isInGroup(def, rows[end])) end++;
        return [makeHeaderFields(levelOf(def, place), def, end - first)];
      });
      return labels.length > 0 ? Object.assign({}, row, ...labels) : row;
    });
  return {
    records: write(addMissingRows(records, rowTotals ?? [], [...paths.values()])),
    rowTotals: rowTotals && write(rowTotals),
    widths,
  };
}

/**
 * Adds an empty row for each header for which the server has sent no row, after the row of the previous
 * header.
 */
function addMissingRows(
  records: readonly ServerRow[],
  rowTotals: readonly ServerRow[],
  paths: readonly HeaderPath[],
): readonly ServerRow[] {
  const held = new Set(records.map(({ rowId }) => rowId));
  const known = new Set([...held, ...rowTotals.map(({ rowId }) => rowId)]);
  const added = new Map<string | undefined, ServerRow[]>();
  let before: string | undefined;
  for (const { colId: rowId, hidden } of paths.flatMap((path) => path.slice(-1))) {
    if (held.has(rowId)) before = rowId;
    else if (!hidden && !known.has(rowId)) {
      added.set(before, [...(added.get(before) ?? []), { rowId }]);
    }
  }
  const takeBehind = (rowId: string | undefined) => {
    const rows = added.get(rowId) ?? [];
    added.delete(rowId);
    return rows;
  };
  return [...takeBehind(undefined), ...records.flatMap((row) => [row, ...takeBehind(row.rowId)])];
}

/**
 * Returns a field that `writeRowHeaders` has added to a row: the text of the header or, with `part`, its id,
 * number of rows or colour.
 */
export function readRowHeader(
  row: ServerRow | undefined,
  colId: string,
  part?: "field" | "span" | "color",
): unknown {
  // In a flat view, the id of the column is "member_1", but the fields of the rows start with "member".
  const level = colId === "member_1" ? "member" : colId;
  return row?.[part ? `${level}-${part}` : level];
}

/** Returns the content of a cell. In a column with row headers, this is the text of the header. */
export function readCellValue(row: ServerRow | undefined, { kind, colId }: ColumnDef): unknown {
  return kind === "rowHeader" ? readRowHeader(row, colId) : row?.[colId];
}

function headerFieldOf(level: number, depth: number): string {
  return level === depth ? "member" : `header-${level}`;
}

function makeHeaderFields(level: string, def: ColumnDef, span: number): ServerRow {
  return {
    [level]: def.headerName,
    [`${level}-field`]: def.colId,
    [`${level}-span`]: span,
    [`${level}-color`]: def.color,
  };
}
