import type { HeaderDescriptor, HeaderNode } from "../gridData.ts";
import type { HiddenSummaries } from "../rows/listRows.ts";
import { type MeasureText, measureColumnHeader } from "./columnWidths.ts";

interface RowHeader {
  readonly id: string;
  readonly text: string;
  /** The text for screen readers, such as "Change, Sales" for a header in a group. */
  readonly label: string;
  readonly header: HeaderDescriptor;
  readonly isGroup: boolean;
  /** Whether the text runs from bottom to top. */
  readonly isVertical: boolean;
  readonly row: number;
  readonly rowSpan: number;
  readonly left: number;
  readonly width: number;
}

export interface RowHeaderTable {
  readonly headers: readonly RowHeader[];
  readonly width: number;
  /** The ids of the rows that must not be shown, such as hidden totals. */
  readonly hiddenRows: ReadonlySet<string>;
}

interface PlacedNode {
  readonly node: HeaderNode;
  readonly label: string;
  readonly level: number;
  readonly row: number;
  readonly rowSpan: number;
}

/** The width of a header with vertical text, in pixels. */
const VERTICAL_HEADER_WIDTH = 24;

/**
 * Arranges the row headers of a grid whose columns are members. Each group spans all its rows. If the headers
 * would be wider than `maxWidth`, the names of groups are written vertically.
 */
export function arrangeRowHeaders(
  nodes: readonly HeaderNode[],
  hiddenSummaries: HiddenSummaries,
  cornerText: string,
  measure: MeasureText,
  maxWidth = Number.POSITIVE_INFINITY,
): RowHeaderTable {
  const shown = withoutHiddenHeaders(nodes, hiddenSummaries);
  const placed = placeNodes(shown, 0);
  const measureName = (text = "") => Math.min(measureColumnHeader(text, measure), maxWidth);
  const horizontal = calculateLevels(placed, cornerText, measureName, false);
  const canBeVertical = placed.every(({ node, rowSpan }) => !node.children || rowSpan > 1);
  const isTurned = canBeVertical && horizontal.width > maxWidth;
  const { starts, width } = isTurned
    ? calculateLevels(placed, cornerText, measureName, true)
    : horizontal;
  const headers = placed.map(({ node, label, level, row, rowSpan }) => {
    const { id, header, children } = node;
    const left = starts[level] ?? 0;
    const right = node.children ? (starts[level + 1] ?? width) : width;
    const isGroup = children !== undefined;
    const own = { id, text: header.text ?? "", label, header, isGroup };
    return { ...own, isVertical: isGroup && isTurned, row, rowSpan, left, width: right - left };
  });
  const shownIds = new Set(listIds(shown));
  const hiddenRows = new Set(listIds(nodes).filter((id) => !shownIds.has(id)));
  return { headers, width, hiddenRows };
}

/** Returns the left edge of each level of headers, and the width of all levels together. */
function calculateLevels(
  placed: readonly PlacedNode[],
  cornerText: string,
  measureName: (text?: string) => number,
  areGroupsVertical: boolean,
): { readonly starts: readonly number[]; readonly width: number } {
  const widthOf = ({ header, children }: HeaderNode) =>
    areGroupsVertical && children ? VERTICAL_HEADER_WIDTH : measureName(header.text);
  const starts = [0];
  for (const { node, level } of placed.toSorted((one, other) => one.level - other.level)) {
    const end = (starts[level] ?? 0) + widthOf(node);
    if (node.children) starts[level + 1] = Math.max(starts[level + 1] ?? 0, end);
  }
  // Rows can have different numbers of levels, so compare the right edges of all headers.
  const ends = placed.map(({ node, level }) => (starts[level] ?? 0) + widthOf(node));
  return { starts, width: Math.max(measureName(cornerText), ...ends) };
}

function withoutHiddenHeaders(
  nodes: readonly HeaderNode[],
  choice: HiddenSummaries,
): readonly HeaderNode[] {
  return nodes.flatMap((node) => {
    if (choice.hidesAverages && node.id.includes("average")) return [];
    if (choice.hidesTotals && node.id.includes("total")) return [];
    if (!node.children) return [node];
    const children = withoutHiddenHeaders(node.children, choice);
    return children.length > 0 ? [{ ...node, children }] : [];
  });
}

function placeNodes(
  nodes: readonly HeaderNode[],
  firstRow: number,
  groups: readonly string[] = [],
): readonly PlacedNode[] {
  let row = firstRow;
  return nodes.flatMap((node) => {
    const rowSpan = countRows(node);
    const names = [node.header.text ?? "", ...groups];
    const placed = [
      { node, label: names.join(", "), level: groups.length, row, rowSpan },
      ...placeNodes(node.children ?? [], row, names),
    ];
    row += rowSpan;
    return placed;
  });
}

function countRows({ children }: HeaderNode): number {
  return children ? children.reduce((sum, child) => sum + countRows(child), 0) : 1;
}

function listIds(nodes: readonly HeaderNode[]): readonly string[] {
  return nodes.flatMap(({ id, children = [] }) => [id, ...listIds(children)]);
}
