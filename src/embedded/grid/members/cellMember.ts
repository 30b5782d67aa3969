import { toKeyDimension } from "../../host/widgets.ts";
import type { ColumnDef } from "../columns/ColumnDef.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { findHeader } from "../state/findHeader.ts";
import type { GroupingLevel, HeaderInfo } from "../state/serverGrid.ts";

/**
 * The member to which a cell belongs. If members are rows, it is that of the cell's row, and otherwise that
 * of its column.
 */
export interface CellMember {
  readonly hostcode?: string | undefined;
  readonly encodedHostcode?: string | undefined;
  readonly memberName?: string | undefined;
  readonly memberDescription?: string | undefined;
  /** The position among the members with the same parent, from 0. */
  readonly focusIndex?: number | undefined;
  readonly groupBy?: number | undefined;
  readonly leaf?: boolean | undefined;
  /** If the member is a date: this date, or two dates that are compared. */
  readonly dates?: readonly string[] | undefined;
  readonly seriesId?: unknown;
  /** In a scattergram, the range of values that the cell represents. */
  readonly xMin?: unknown;
  readonly xMax?: unknown;
  readonly yMin?: unknown;
  readonly yMax?: unknown;
}

export interface FocusStep {
  readonly hostCode?: string | undefined;
  readonly memberDescription?: string | undefined;
  readonly keyDim: object | undefined;
}

type Side = "row" | "column";

/**
 * Returns whether the rows or the columns of this grid are members. `otherGroupings` lists what else counts
 * as members, such as "dateTime".
 */
export function memberSideOf({ host }: GridWidget, ...otherGroupings: readonly string[]): Side {
  const grouping = host.widgetRecord.getPath("properties.rowsGroupedBySansDefault");
  return ["firstBy", "flatView", ...otherGroupings].includes(String(grouping)) ? "row" : "column";
}

export function findCellMember(grid: GridWidget, { line, def }: GridCell, side: Side): CellMember {
  const { row } = line;
  const header = headerOf(grid, def);
  if (side === "column") {
    if (!header) return {};
    const { hostcode, encodedHostcode, name, text, rowIndex, dates, yMin, yMax } = header;
    return {
      hostcode,
      encodedHostcode,
      dates,
      yMin,
      yMax,
      memberName: text,
      memberDescription: name,
      focusIndex: rowIndex,
      groupBy: 1,
      leaf: true,
      xMin: row?.xMin,
      xMax: row?.xMax,
      seriesId: row?.seriesId,
    };
  }
  if (!row) return {};
  const { hostcode, encodedHostcode, member, memberDescription, groupBy, leaf } = row;
  return {
    hostcode,
    encodedHostcode,
    memberName: member,
    memberDescription,
    groupBy,
    leaf,
    focusIndex: line.index,
    dates: row.dates,
    yMin: row.yMin,
    yMax: row.yMax,
    xMin: header?.xMin,
    xMax: header?.xMax,
    seriesId: header?.seriesId,
  };
}

/**
 * Returns the header of a column. If the server has removed it while the user enters figures there, returns
 * the previous one.
 */
function headerOf({ state }: GridWidget, { colId, header }: ColumnDef): HeaderInfo | undefined {
  return findHeader(colId, state.gridData.columns) ?? header;
}

/**
 * Returns the path from the first level down to the member, or undefined if the cell belongs to no member.
 */
export function focusPathOf(
  grid: GridWidget,
  { line, def }: GridCell,
  side: Side,
): readonly FocusStep[] | undefined {
  if (side === "column") {
    const { hostcode: hostCode, name: memberDescription } = headerOf(grid, def) ?? {};
    // Columns with dates or line items are not members.
    if (hostCode === undefined) return undefined;
    return [{ hostCode, memberDescription, keyDim: keyDimensionOf(grid, 1) }];
  }
  if (!line.row?.path) return undefined;
  return line.memberPath.map(({ hostCode, description }, index) => ({
    hostCode,
    memberDescription: description,
    keyDim: keyDimensionOf(grid, index + 1),
  }));
}

export function findGroupingLevel(grid: GridWidget, level: unknown): GroupingLevel | undefined {
  return grid.state.widgetData.groupingLevels?.find(({ drillOrder }) => drillOrder === level);
}

export function keyDimensionOf(grid: GridWidget, level: number): object | undefined {
  const groupingLevel = findGroupingLevel(grid, level);
  return groupingLevel && toKeyDimension(groupingLevel);
}
