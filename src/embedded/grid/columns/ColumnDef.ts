import type { HeaderInfo, ServerMenuItem } from "../state/swapGrid.ts";

/** One column of the grid, or a group of them. */
export interface ColumnDef {
  /** Also the field of each row that it shows. */
  readonly colId: string;
  readonly kind: "member" | "memberLevel" | "rowHeader" | "sparkline" | "barcode" | "measure";
  readonly headerName: string;
  /** What the server has said of it; nothing of the headers of rows. */
  readonly header: HeaderInfo;
  readonly width: number;
  readonly hidden: boolean;
  readonly sortable: boolean;
  /** Of its header. Texts in cells stand at the left unless the column is right-aligned. */
  readonly align: "left" | "center" | "right";
  /** At which edge it stays while the others scroll. */
  readonly pinned: "left" | "right" | undefined;
  /** Users can't move it. */
  readonly isLocked: boolean;
  /** Of its member names. */
  readonly color: string | undefined;
  /** What is told to the server when it is moved. */
  readonly groupType: "" | "customGroup" | "measure" | "expandedMeasure";
  /** Some of its rows can be opened. */
  readonly hasChildRows: boolean;
  /** Of the headers of rows, of which the server says nothing. All others have them in `header`. */
  readonly menuItems?: readonly ServerMenuItem[];
  /** Only groups have them, and stay together when columns are moved. */
  readonly children?: readonly ColumnDef[];
}

/** The columns proper, without the groups that they stand in. */
export function listColumns(defs: readonly ColumnDef[]): readonly ColumnDef[] {
  return defs.flatMap((def) => (def.children ? listColumns(def.children) : [def]));
}

/** Whether a column names the members. In a flat view, it has another id. */
export function isMemberColumn(colId: string): boolean {
  return colId === "member" || colId === "member_1";
}

/** Whether a header stands above totals or averages, which users can hide. */
export function isOfSums({ headerSubType }: HeaderInfo): boolean {
  return headerSubType === "totalData" || headerSubType === "secondaryTotalData";
}

/** Whether users may enter figures of their own. Never in rows of totals. */
export function isEditable({ header }: Pick<ColumnDef, "header">): boolean {
  const { headerSubType, userDefinedVariableName } = header;
  return headerSubType === "customField" && userDefinedVariableName !== "";
}

const NARROWEST = 70;

/** No column is narrower than that unless its user has made it so. */
export function columnWidthOf({ userWidth, width }: HeaderInfo): number {
  return userWidth || Math.max(NARROWEST, width || 1);
}
