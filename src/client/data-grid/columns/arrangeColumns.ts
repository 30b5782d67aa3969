import type { PaneColumn } from "../../../shared/grid-cells/CellTable.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { HeaderDescriptor, HeaderNode } from "../gridData.ts";
import type { HiddenSummaries } from "../rows/listRows.ts";
import type { ColumnSize } from "./columnWidths.ts";

/** A header above several columns. */
interface HeaderGroup {
  readonly id: string;
  readonly text: string;
  readonly header: HeaderDescriptor;
  readonly left: number;
  readonly width: number;
}

export interface GridColumn extends PaneColumn {
  readonly id: string;
  readonly dataIndex: string;
  readonly text: string;
  readonly header: HeaderDescriptor;
  readonly group: HeaderGroup | undefined;
  /** Whether long names in this column are shortened in the middle. */
  readonly hasShortenedNames: boolean;
}

/** Columns that scroll together. */
export interface ColumnBand {
  readonly columns: readonly GridColumn[];
  readonly groups: readonly HeaderGroup[];
  readonly width: number;
}

export function withoutHiddenSummaries(
  headers: readonly HeaderNode[],
  { hidesAverages, hidesTotals }: HiddenSummaries,
): readonly HeaderNode[] {
  const isHidden = ({ id }: HeaderNode) =>
    (hidesAverages && id.startsWith("average")) || (hidesTotals && id.startsWith("total"));
  return headers.filter((header) => !header.hasServerId || !isHidden(header));
}

export function arrangeColumns(
  headers: readonly HeaderNode[],
  sizes: ReadonlyMap<string, ColumnSize>,
): ColumnBand {
  const columns: GridColumn[] = [];
  const groups: HeaderGroup[] = [];
  let left = 0;
  const add = ({ id, header }: HeaderNode, group?: HeaderGroup) => {
    const { dataIndex = "", text = "" } = header;
    const size = sizes.get(dataIndex);
    const {
      width = 0,
      hasIcons = false,
      canOverflow = false,
      hasShortenedNames = false,
    } = size ?? {};
    const className = classNames(
      `align-${getAlignment(header)}`,
      hasIcons && "has-signs",
      canOverflow && "is-tight",
      hasShortenedNames && "is-shortened",
      group?.left === left && "starts-group",
    );
    const isRowHeader = dataIndex === "member";
    const place = { left, width, group, hasShortenedNames };
    columns.push({ id, dataIndex, text, header, className, isRowHeader, ...place });
    left += width;
  };
  for (const node of headers) {
    const { id, header, children } = node;
    if (children) {
      const widths = children.map((child) => sizes.get(child.header.dataIndex ?? "")?.width ?? 0);
      const width = widths.reduce((sum, each) => sum + each, 0);
      const group = { id, text: header.text ?? "", header, left, width };
      groups.push(group);
      for (const child of children) add(child, group);
    } else add(node);
  }
  return { columns, groups, width: left };
}

export function getAlignment({
  align,
  headerSubType,
}: HeaderDescriptor): "left" | "center" | "right" {
  if (align === "right" || align === "center") return align;
  return !align && headerSubType === "totalData" ? "right" : "left";
}
