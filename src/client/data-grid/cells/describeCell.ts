import type { CellLook } from "../../../shared/grid-cells/CellTable.ts";
import { sanitizeStyle } from "../../../shared/grid-cells/sanitizeStyle.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import type { GridRow, HeaderDescriptor } from "../gridData.ts";
import { isTotalOrAverage } from "../rows/listRows.ts";

/** The look of a name in a row that can be expanded, or in the rows below it. */
export interface MemberSign {
  /** Undefined if the name only repeats that of a parent row. */
  readonly arrow: "plus" | "minus" | undefined;
  readonly isActive: boolean;
}

export interface MemberLook extends CellLook {
  /** The last letters of a name that is shortened in the middle. */
  readonly end?: string;
  readonly sign: MemberSign | undefined;
}

/** Returns the level of the members in a column, from 1. Returns -1 if the column contains no names. */
export function memberLevelOf({ dataIndex, groupBy }: HeaderDescriptor): number {
  if (dataIndex === "member") return 1;
  return typeof groupBy === "number" ? groupBy : -1;
}

/** Returns the style classes of a value that the server marks as good, bad or in between. */
export function highlightOf(row: GridRow, dataIndex: string): string {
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
  const sign = canExpand && text !== "" ? describeSign(row, header) : undefined;
  const style = row[`${dataIndex}_inlineStyle`];
  return {
    text,
    className: classNames(
      highlightOf(row, dataIndex),
      row.isExpanded && isOfOpenRow(row, header) && "expanded-row primary-font-color",
      row.isFocused && "orvane-focused",
      row.parentHostCode && !sign?.arrow && classOfChild(header),
      sign?.arrow && "arrow-cell",
      dataIndex === "member" && "member-cell",
    ),
    sign,
    style: style && row.rowId && !isTotalOrAverage(row) ? sanitizeStyle(String(style)) : "",
  };
}

function describeSign(row: GridRow, header: HeaderDescriptor): MemberSign | undefined {
  const { dataIndex = "", headerSubType } = header;
  const level = memberLevelOf(header);
  const { groupBy: ownLevel = 1, leaf } = row;
  const isMember = leaf !== undefined && row.rowType !== "more" && !isTotalOrAverage(row);
  const isPlain = level < 0 || /kdesc|kdim/.test(dataIndex) || (leaf && level === ownLevel);
  if (!isMember || isPlain) return undefined;
  const hasArrow = !leaf && level === ownLevel && headerSubType !== "description";
  const arrow = row.isExpanded ? "minus" : "plus";
  return { arrow: hasArrow ? arrow : undefined, isActive: level >= ownLevel };
}

function isOfOpenRow({ groupBy = 1 }: GridRow, header: HeaderDescriptor): boolean {
  const level = memberLevelOf(header);
  if (level < 0) return header.headerSubType === "description" && groupBy === 1;
  return level >= groupBy;
}

function classOfChild(header: HeaderDescriptor): string | false {
  if (header.headerSubType !== "description") return "expansion-member";
  return memberLevelOf(header) < 0 && "expansion-cell";
}
