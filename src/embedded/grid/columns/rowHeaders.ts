import { findHeader } from "../state/findHeader.ts";
import type { GridData } from "../state/GridStateValue.ts";
import type { GridRecord } from "../state/swapGrid.ts";
import { makeColumnDef } from "./buildGridColumnDefs.ts";
import type { ColumnDef } from "./ColumnDef.ts";

/** The levels below each other; 0 without any. */
export function headerTreeDepth(nodes: readonly Pick<ColumnDef, "children">[] = []): number {
  return Math.max(0, ...nodes.map(({ children }) => 1 + headerTreeDepth(children)));
}

function headerLeafCount({ children }: ColumnDef): number {
  return children?.reduce((sum, child) => sum + headerLeafCount(child), 0) ?? 1;
}

const MENU_ITEMS = ["sortAscending", "sortDescending"].map((name) => ({
  name,
  editor: true,
  viewer: true,
}));

/** A column for each level of the headers that stand before the rows. */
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
    const field = nameLevel(level, depth);
    const colId = isLast && grouping === "flatView" ? "member_1" : field;
    const hasMenu = isLast && (grouping === "firstBy" || grouping === "flatView");
    const { dataIndex: _own, ...others } = header;
    const def = makeColumnDef(colId, others);
    return {
      ...def,
      kind: "rowHeader",
      headerName: isLast ? byName : "",
      width: header.userWidth || Math.max(def.width, widths.get(field) ?? 0),
      pinned: "left",
      isLocked: true,
      sortable: false,
      align: "left",
      ...(hasMenu && { menuItems: MENU_ITEMS }),
    };
  });
}

interface Label {
  readonly level: string;
  readonly def: ColumnDef;
  readonly span: number;
}

interface SpreadHeaders extends Pick<GridData, "records" | "rowTotals"> {
  /** By level, what the widest label needs. */
  readonly widths: ReadonlyMap<string, number>;
}

/**
 * Writes the headers of rows into the rows. The one of a group stands in the first of its rows, with
 * the number of rows that it spans.
 */
export function spreadRowHeaders(
  { records, rowTotals }: Pick<GridData, "records" | "rowTotals">,
  defs: readonly ColumnDef[],
  depth: number,
): SpreadHeaders {
  const labels = new Map<string, readonly Label[]>();
  const widths = new Map<string, number>();
  const walk = (nodes: readonly ColumnDef[], level: number, above: readonly Label[]) => {
    let pending = above;
    for (const def of nodes) {
      const name = nameLevel(def.children ? level : depth, depth);
      const own = [...pending, { level: name, def, span: headerLeafCount(def) }];
      widths.set(name, Math.max(widths.get(name) ?? 0, def.width));
      if (def.children) walk(def.children, level + 1, own);
      else labels.set(def.colId, own);
      pending = [];
    }
  };
  walk(defs, 1, []);

  const known = new Set([...records, ...(rowTotals ?? [])].map(({ rowId }) => rowId));
  // Each header has a row, whether it has figures or not.
  const added = [...labels]
    .filter(([rowId, own]) => !known.has(rowId) && !own.at(-1)?.def.hidden)
    .map(([rowId]): GridRecord => ({ rowId }));
  const write = (row: GridRecord): GridRecord => {
    const own = labels.get(row.rowId ?? "");
    return own ? Object.assign({}, row, ...own.map(writeLabel)) : row;
  };
  return {
    records: [...records, ...added].map(write),
    rowTotals: rowTotals?.map(write),
    widths,
  };
}

type LabelPart = "field" | "span" | "color" | "delta" | "coloredRanges";

/** What a row holds about one of its headers; without a part, the text. */
export function readLabel(row: GridRecord | undefined, colId: string, part?: LabelPart): unknown {
  // In a flat view, the column alone has another name.
  const level = colId === "member_1" ? "member" : colId;
  return row?.[part ? `${level}-${part}` : level];
}

/** What a cell says. */
export function readName(row: GridRecord | undefined, { kind, colId }: ColumnDef): unknown {
  return kind === "rowHeader" ? readLabel(row, colId) : row?.[colId];
}

function nameLevel(level: number, depth: number): string {
  return level === depth ? "member" : `header-${level}`;
}

function writeLabel({ level, span, def }: Label): GridRecord {
  return {
    [level]: def.headerName,
    [`${level}-field`]: def.colId,
    [`${level}-span`]: span,
    [`${level}-color`]: def.color,
    [`${level}-delta`]: def.header.deltaIds,
    [`${level}-coloredRanges`]: def.header.coloredRanges,
  };
}
