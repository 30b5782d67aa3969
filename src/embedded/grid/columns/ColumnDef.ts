import type { HeaderInfo, ServerMenuItem } from "../state/swapGrid.ts";

/** A column of the grid, or a group of columns. */
export interface ColumnDef {
  /** Also the field of the rows that the column shows. */
  readonly colId: string;
  readonly kind: "member" | "memberLevel" | "rowHeader" | "sparkline" | "barcode" | "measure";
  readonly headerName: string;
  /** The server's description. Mostly empty for columns that show row headers. */
  readonly header: HeaderInfo;
  readonly width: number;
  readonly hidden: boolean;
  readonly sortable: boolean;
  /** The alignment of the header. Texts in cells are left-aligned, unless this is "right". */
  readonly align: "left" | "center" | "right";
  readonly pinned: "left" | "right" | undefined;
  /** The user can't move this column. */
  readonly isLocked: boolean;
  /** The text colour of the cells, or of a row header. */
  readonly color: string | undefined;
  /** Sent to the server when the user moves the column. */
  readonly groupType: "" | "customGroup" | "measure" | "expandedMeasure";
  readonly hasChildRows: boolean;
  /**
   * Only for columns that show row headers, because the server doesn't describe them. Others have their menu
   * in `header`.
   */
  readonly menuItems?: readonly ServerMenuItem[];
  /** Only for groups. Their columns stay together when the user moves them. */
  readonly children?: readonly ColumnDef[];
}

/** Returns all columns, including those in groups, but not the groups themselves. */
export function flattenColumns(defs: readonly ColumnDef[]): readonly ColumnDef[] {
  return defs.flatMap((def) => (def.children ? flattenColumns(def.children) : [def]));
}

/** Whether the column shows the names of members. In a flat view, its id is "member_1". */
export function isMemberColumn(colId: string): boolean {
  return colId === "member" || colId === "member_1";
}

/** Whether the header belongs to totals or averages, which users can hide. */
export function isTotalsHeader({ headerSubType }: HeaderInfo): boolean {
  return headerSubType === "totalData" || headerSubType === "secondaryTotalData";
}

/** Whether users can enter figures in the column or row with this header, except in totals. */
export function isEditable({ header }: Pick<ColumnDef, "header">): boolean {
  const { headerSubType, userDefinedVariableName } = header;
  return headerSubType === "customField" && userDefinedVariableName !== "";
}

const MIN_DEFAULT_WIDTH = 70;

/** Only the user can make a column narrower than `NARROWEST`. */
export function columnWidthOf({ userWidth, width }: HeaderInfo): number {
  return userWidth || Math.max(MIN_DEFAULT_WIDTH, width || 1);
}
