import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  type GridRow,
  type HeaderNode,
  listLeaves,
  readGridData,
  readHeaders,
} from "../../data-grid/gridData.ts";
import { alignRowsWithHeaders } from "../../data-grid/rows/alignRowsWithHeaders.ts";

interface HeaderCell {
  readonly text: string;
  readonly columns: number;
  readonly lines: number;
  /** The header is above the names of members. */
  readonly isOfNames: boolean;
}

interface RangeRow {
  readonly header: string;
  readonly record: GridRow;
}

/** The figures of the marked dates, as a table. */
interface RangeTable {
  /** The rows of headers. Those for groups come first. */
  readonly headers: readonly (readonly HeaderCell[])[];
  /** For each column, the field of a record that it shows. */
  readonly fields: readonly string[];
  /** Each row has its own header, in a first column without a title. */
  readonly hasRowHeaders: boolean;
  readonly rows: readonly RangeRow[];
}

/** The field of a record that contains the name of the member. */
export const MEMBER_FIELD = "member";

/** Returns the server's message if it has nothing to compare. Otherwise, the text is empty. */
export function rangeGridMessageOf(rangeGrid: JsonObject | undefined): string {
  return typeof rangeGrid?.message === "string" ? rangeGrid.message : "";
}

export function hasRangeFigures(rangeGrid: JsonObject | undefined): boolean {
  const { records } = toObject(rangeGrid);
  return rangeGridMessageOf(rangeGrid) !== "" || (Array.isArray(records) && records.length > 0);
}

export function readRangeGrid(rangeGrid: JsonObject): RangeTable {
  const { columns, records } = readGridData(rangeGrid);
  const rowHeaders = readHeaders(rangeGrid.rows);
  const depth = Math.max(1, ...columns.map(depthOf));
  const first = toObject(toObject(toObject(rangeGrid.columns).headerTrees)[0]).children;
  const isNarrow = Array.isArray(first) && first.length < 2;
  const trees = isNarrow ? columns.map(breakDates) : columns;
  const lines = listRowNames(rowHeaders);
  const ids = lines.map(({ id }) => id);
  return {
    headers: Array.from({ length: depth }, (_, line) => headerRowAt(trees, line, depth)),
    fields: listLeaves(columns).map(({ dataIndex }) => dataIndex ?? ""),
    hasRowHeaders: rowHeaders.length > 0,
    rows: alignRowsWithHeaders(records, ids).map((record, index) => ({
      header: lines[index]?.name ?? "",
      record,
    })),
  };
}

/** A single column is too narrow for two dates side by side, so this puts them on two lines. */
function breakDates(node: HeaderNode): HeaderNode {
  const [first, second, ...others] = (node.header.text ?? "").split("-");
  if (second === undefined || others.length > 0) return node;
  return { ...node, header: { ...node.header, text: `${first}-\n${second.trimStart()}` } };
}

function depthOf({ children = [] }: HeaderNode): number {
  return 1 + Math.max(0, ...children.map(depthOf));
}

/** Returns one row of headers. A header without children extends down to the figures. */
function headerRowAt(nodes: readonly HeaderNode[], line: number, depth: number): HeaderCell[] {
  return nodes.flatMap((node) => {
    const { header, children } = node;
    if (line > 0) return children ? headerRowAt(children, line - 1, depth - 1) : [];
    const columns = listLeaves([node]).length;
    const isOfNames = header.dataIndex === MEMBER_FIELD;
    const lines = children ? 1 : depth;
    return [{ text: header.text ?? "", columns, lines, isOfNames }];
  });
}

/** Returns the name of each row, after the names of its groups. */
function listRowNames(
  nodes: readonly HeaderNode[],
  groups: readonly string[] = [],
): readonly { readonly id: string; readonly name: string }[] {
  return nodes.flatMap(({ id, header, children }) => {
    const names = [...groups, header.text ?? ""];
    return children ? listRowNames(children, names) : [{ id, name: names.join(", ") }];
  });
}
