import type { HeaderInfo, ServerMenuItem } from "../state/serverGrid.ts";

/** A column of the grid, or a group of columns. */
export interface ColumnDef {
  /** The id of the column. In each row, the field with this name contains the cell. */
  readonly colId: string;
  readonly kind: "member" | "memberLevel" | "rowHeader" | "sparkline" | "barcode" | "measure";
  readonly headerName: string;
  /** The server's description of the header. Mostly empty for columns that show row headers. */
  readonly header: HeaderInfo;
  /** The default width in pixels, which applies until the user resizes the column. */
  readonly defaultWidth: number;
  readonly hidden: boolean;
  readonly sortable: boolean;
  /**
   * The alignment of the header. If it is "right", the cells are right-aligned, too. Otherwise, they are
   * left-aligned.
   */
  readonly align: "left" | "center" | "right";
  readonly pinned: "left" | "right" | undefined;
  /** Whether the user can't move this column. */
  readonly isLocked: boolean;
  /** The text colour of the cells, or of a row header. */
  readonly color: string | undefined;
  /** Sent to the server when the user moves the column. */
  readonly groupType: "" | "customGroup" | "measure" | "expandedMeasure";
  readonly hasChildRows: boolean;
  /** The menu items of a column that contains row headers. Other columns have theirs in `header`. */
  readonly menuItems?: readonly ServerMenuItem[];
  /** If this is a group: its columns. They stay together when the user moves one of them. */
  readonly children?: readonly ColumnDef[];
}

/** Returns all columns, including those in groups, but not the groups themselves. */
export function flattenColumns(defs: readonly ColumnDef[]): readonly ColumnDef[] {
  return defs.flatMap((def) => (def.children ? flattenColumns(def.children) : [def]));
}

/** Whether the column shows the names of members. Its id is "member", or "member_1" in a flat view. */
export function isMemberColumn(colId: string): boolean {
  return colId === "member" || colId === "member_1";
}

/** Whether the header belongs to totals or averages, which users can hide. */
export function isTotalsHeader({ headerSubType }: HeaderInfo): boolean {
  return headerSubType === "totalData" || headerSubType === "secondaryTotalData";
}

/** Whether users can enter figures in the column or row with this header, except in its totals. */
export function isEditable({ header }: Pick<ColumnDef, "header">): boolean {
  const { headerSubType, userDefinedVariableName } = header;
  return headerSubType === "customField" && userDefinedVariableName !== "";
}
