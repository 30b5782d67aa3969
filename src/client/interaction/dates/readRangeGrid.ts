import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  type GridRow,
  type HeaderNode,
  listLeaves,
  readGridData,
  readHeaders,
} from "../../data-grid/gridData.ts";
import { putBesideHeaders } from "../../data-grid/rows/putBesideHeaders.ts";

interface HeaderCell {
  readonly text: string;
  readonly columns: number;
  readonly lines: number;
  /** It stands above the names of members. */
  readonly isOfNames: boolean;
}

interface RangeRow {
  readonly header: string;
  readonly record: GridRow;
}

/** The figures of the marked dates, as a table. */
interface RangeTable {
  /** The lines of headers, the groups first. */
  readonly headers: readonly (readonly HeaderCell[])[];
  /** The fields of a row that the columns show. */
  readonly fields: readonly string[];
  /** The rows have headers of their own, in a first column without a name. */
  readonly hasRowHeaders: boolean;
  readonly rows: readonly RangeRow[];
}

/** The field of a row that names its member. */
export const NAMES = "member";

/** Why the server has nothing to compare. */
export function messageIn(rangeGrid: JsonObject | undefined): string {
  return typeof rangeGrid?.message === "string" ? rangeGrid.message : "";
}

export function hasFigures(rangeGrid: JsonObject | undefined): boolean {
  const { records } = toObject(rangeGrid);
  return messageIn(rangeGrid) !== "" || (Array.isArray(records) && records.length > 0);
}

export function readRangeGrid(rangeGrid: JsonObject): RangeTable {
  const { columns, records } = readGridData(rangeGrid);
  const rowHeaders = readHeaders(rangeGrid.rows);
  const depth = Math.max(1, ...columns.map(depthOf));
  const first = toObject(toObject(toObject(rangeGrid.columns).headerTrees)[0]).children;
  const isNarrow = Array.isArray(first) && first.length < 2;
  const trees = isNarrow ? columns.map(breakDates) : columns;
  const lines = listNames(rowHeaders);
  const ids = lines.map(({ id }) => id);
  return {
    headers: Array.from({ length: depth }, (_, line) => listLine(trees, line, depth)),
    fields: listLeaves(columns).map(({ dataIndex }) => dataIndex ?? ""),
    hasRowHeaders: rowHeaders.length > 0,
    rows: putBesideHeaders(records, ids).map((record, index) => ({
      header: lines[index]?.name ?? "",
      record,
    })),
  };
}

/** Above a single column there is only room for one date beside the other on a line of its own. */
function breakDates(node: HeaderNode): HeaderNode {
  const [first, second, ...others] = (node.header.text ?? "").split("-");
  if (second === undefined || others.length > 0) return node;
  return { ...node, header: { ...node.header, text: `${first}-\n${second.trimStart()}` } };
}

function depthOf({ children = [] }: HeaderNode): number {
  return 1 + Math.max(0, ...children.map(depthOf));
}

/** What stands on one line of headers. A header without any below it reaches down to the figures. */
function listLine(nodes: readonly HeaderNode[], line: number, depth: number): HeaderCell[] {
  return nodes.flatMap((node) => {
    const { header, children } = node;
    if (line > 0) return children ? listLine(children, line - 1, depth - 1) : [];
    const columns = listLeaves([node]).length;
    const isOfNames = header.dataIndex === NAMES;
    const lines = children ? 1 : depth;
    return [{ text: header.text ?? "", columns, lines, isOfNames }];
  });
}

/** The name of each row, after those of the groups that it belongs to. */
function listNames(
  nodes: readonly HeaderNode[],
  groups: readonly string[] = [],
): readonly { readonly id: string; readonly name: string }[] {
  return nodes.flatMap(({ id, header, children }) => {
    const names = [...groups, header.text ?? ""];
    return children ? listNames(children, names) : [{ id, name: names.join(", ") }];
  });
}
