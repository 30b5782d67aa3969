import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  type GridRow,
  type HeaderNode,
  listLeafHeaders,
  readGridData,
  readHeaders,
} from "../../data-grid/gridData.ts";
import { alignRowsWithHeaders } from "../../data-grid/rows/alignRowsWithHeaders.ts";

interface HeaderCell {
  readonly text: string;
  readonly colSpan: number;
  readonly rowSpan: number;
  readonly isAboveNames: boolean;
}

interface RangeRow {
  readonly header: string;
  readonly record: GridRow;
}

/** A table that compares the figures for the selected dates. */
interface ComparisonTable {
  /**
   * The rows of headers, from the top. The last row has the headers of single columns, all others have those
   * of groups.
   */
  readonly headers: readonly (readonly HeaderCell[])[];
  /** For each column: the field of a record that it shows. */
  readonly fields: readonly string[];
  /** Whether each row starts with its own header, in a column without a title. */
  readonly hasRowHeaders: boolean;
  readonly rows: readonly RangeRow[];
}

export const MEMBER_FIELD = "member";

/** Returns the message that the server has sent instead of a comparison. Empty if there is none. */
export function getComparisonMessage(rangeGrid: JsonObject | undefined): string {
  return typeof rangeGrid?.message === "string" ? rangeGrid.message : "";
}

export function hasComparisonContent(rangeGrid: JsonObject | undefined): boolean {
  const { records } = toObject(rangeGrid);
  return getComparisonMessage(rangeGrid) !== "" || (Array.isArray(records) && records.length > 0);
}

export function readComparisonTable(rangeGrid: JsonObject): ComparisonTable {
  const { columns, records } = readGridData(rangeGrid);
  const rowHeaders = readHeaders(rangeGrid.rows);
  const depth = Math.max(1, ...columns.map(getDepth));
  const childrenOfFirstHeader = toObject(
    toObject(toObject(rangeGrid.columns).headerTrees)[0],
  ).children;
  const hasSingleColumn = Array.isArray(childrenOfFirstHeader) && childrenOfFirstHeader.length < 2;
  const headerTrees = hasSingleColumn ? columns.map(breakDateRange) : columns;
  const rowNames = listRowNames(rowHeaders);
  const rowIds = rowNames.map(({ id }) => id);
  return {
    headers: Array.from({ length: depth }, (_, line) => createHeaderRow(headerTrees, line, depth)),
    fields: listLeafHeaders(columns).map(({ dataIndex }) => dataIndex ?? ""),
    hasRowHeaders: rowHeaders.length > 0,
    rows: alignRowsWithHeaders(records, rowIds).map((record, index) => ({
      header: rowNames[index]?.name ?? "",
      record,
    })),
  };
}

/**
 * Puts the start and end of a date range on separate lines, because a single column is too narrow for both.
 */
function breakDateRange(node: HeaderNode): HeaderNode {
  const [first, second, ...others] = (node.header.text ?? "").split("-");
  if (second === undefined || others.length > 0) return node;
  return { ...node, header: { ...node.header, text: `${first}-\n${second.trimStart()}` } };
}

function getDepth({ children = [] }: HeaderNode): number {
  return 1 + Math.max(0, ...children.map(getDepth));
}

/** Returns the headers at one level. A header without children extends down to the figures. */
function createHeaderRow(nodes: readonly HeaderNode[], level: number, depth: number): HeaderCell[] {
  return nodes.flatMap((node) => {
    const { header, children } = node;
    if (level > 0) return children ? createHeaderRow(children, level - 1, depth - 1) : [];
    const colSpan = listLeafHeaders([node]).length;
    const isAboveNames = header.dataIndex === MEMBER_FIELD;
    const rowSpan = children ? 1 : depth;
    return [{ text: header.text ?? "", colSpan, rowSpan, isAboveNames }];
  });
}

/**
 * Returns the names of all rows. Each name starts with the names of the groups around the row, as in
 * "Benelux, Ghent".
 */
function listRowNames(
  nodes: readonly HeaderNode[],
  groups: readonly string[] = [],
): readonly { readonly id: string; readonly name: string }[] {
  return nodes.flatMap(({ id, header, children }) => {
    const names = [...groups, header.text ?? ""];
    return children ? listRowNames(children, names) : [{ id, name: names.join(", ") }];
  });
}
