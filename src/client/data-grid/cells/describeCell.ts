import type { CellLook } from "../../../shared/grid-cells/CellTable.ts";
import { sanitizeStyle } from "../../../shared/grid-cells/sanitizeStyle.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { GridRow, HeaderDescriptor } from "../gridData.ts";
import { isTotalOrAverage } from "../rows/listRows.ts";

/** The look of a name in a row that can be expanded, or in the rows below it. */
export interface NameLook {
  /** Undefined if the name only repeats that of a parent row. */
  readonly arrow: "plus" | "minus" | undefined;
  readonly isActive: boolean;
}

export interface MemberLook extends CellLook {
  /** The last letters of a name that is shortened in the middle. */
  readonly end?: string;
  readonly nameLook: NameLook | undefined;
}

/** Returns the level of the members in a column, from 1. Returns -1 if the column contains no names. */
export function getMemberLevel({ dataIndex, groupBy }: HeaderDescriptor): number {
  if (dataIndex === "member") return 1;
  return typeof groupBy === "number" ? groupBy : -1;
}

/** Returns the style classes of a value that the server marks as good, bad or in between. */
export function getHighlightClasses(row: GridRow, dataIndex: string): string {
  const color = row[`${dataIndex}_color`];
  return color ? `${color} ${row[`${dataIndex}_style`] ?? "default-cellHighlightingStyle"}` : "";
}

export function describeCell(
  row: GridRow,
  header: HeaderDescriptor,
  canExpand: boolean,
): MemberLook {
  const { dataIndex = "" } = header;
  const text = String(row[dataIndex] ?? "");
  const nameLook = canExpand && text !== "" ? describeName(row, header) : undefined;
  const style = row[`${dataIndex}_inlineStyle`];
  return {
    text,
    className: classNames(
      getHighlightClasses(row, dataIndex),
      row.isExpanded && isMarkedAsExpanded(row, header) && "expanded-row primary-font-color",
      row.isFocused && "orvane-focused",
      row.parentHostCode && !nameLook?.arrow && getChildCellClass(header),
      nameLook?.arrow && "arrow-cell",
      dataIndex === "member" && "member-cell",
    ),
    nameLook,
    style: style && row.rowId && !isTotalOrAverage(row) ? sanitizeStyle(String(style)) : "",
  };
}

function describeName(row: GridRow, header: HeaderDescriptor): NameLook | undefined {
  const { dataIndex = "", headerSubType } = header;
  const level = getMemberLevel(header);
  const { groupBy: ownLevel = 1, leaf } = row;
  const isMember = leaf !== undefined && row.rowType !== "more" && !isTotalOrAverage(row);
  const isPlain = level < 0 || /kdesc|kdim/.test(dataIndex) || (leaf && level === ownLevel);
  if (!isMember || isPlain) return undefined;
  const hasArrow = !leaf && level === ownLevel && headerSubType !== "description";
  const arrow = row.isExpanded ? "minus" : "plus";
  return { arrow: hasArrow ? arrow : undefined, isActive: level >= ownLevel };
}

function isMarkedAsExpanded({ groupBy = 1 }: GridRow, header: HeaderDescriptor): boolean {
  const level = getMemberLevel(header);
  if (level < 0) return header.headerSubType === "description" && groupBy === 1;
  return level >= groupBy;
}

function getChildCellClass(header: HeaderDescriptor): string | false {
  if (header.headerSubType !== "description") return "expansion-member";
  return getMemberLevel(header) < 0 && "expansion-cell";
}
