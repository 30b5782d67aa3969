import type { JsonObject } from "../../shared/core/json.ts";
import type { GridColumn } from "../data-grid/columns/arrangeColumns.ts";
import type { GridRow } from "../data-grid/gridData.ts";
import { decodePath } from "../data-grid/rows/memberPaths.ts";
import { readKeyDimension } from "../widgets/keyDimension.ts";
import type { TappedMember } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import { createPathLevels } from "./drillLevels.ts";

const BARCODE = /^(\d{8}|\d{10}|\d{13})$/;

/** Returns the member of a tapped row, with all its figures. */
export function getRowMember(
  widget: Widget,
  row: GridRow,
  columns: readonly GridColumn[],
  keyDimensions: readonly JsonObject[],
  canSpawn: (column: GridColumn) => boolean,
): TappedMember {
  const path = decodePath(row.path);
  const level = path?.length ?? 1;
  const { keyId, dimId } = readKeyDimension(level > 1 && keyDimensions[level - 1]) ?? {};
  return {
    hostCode: row.hostcode,
    name: getMemberName(row),
    ...(keyId !== undefined && { keyId }),
    ...(dimId !== undefined && { dimId }),
    row,
    ...(path && { path: createPathLevels(path, widget) }),
    // The member's own name is left out, because it is the title of the panel. The names of the members above
    // it are included.
    dataFields: columns
      .filter(({ dataIndex }) => dataIndex !== getNameField(row))
      .flatMap((column, index, all) => {
        const { group } = column;
        const field = describeField(row, column, canSpawn(column));
        // A group name applies to all values after it. Before a value without a group, add an empty name.
        const isOther = group !== all[index - 1]?.group;
        return isOther ? [{ groupName: group?.text ?? "" }, field] : [field];
      }),
  };
}

/** Returns the name of the row's own member, not of those above it. */
export function getMemberName(row: GridRow): string {
  return String(row[getNameField(row)] ?? "");
}

function getNameField({ path }: GridRow): string {
  const level = decodePath(path)?.length ?? 1;
  return level > 1 ? `member_${level}` : "member";
}

/** Whether a value can be opened as a separate widget. Only two types of widgets support this. */
export function canOpenAsWidget(widget: Widget, row: GridRow, { header }: GridColumn): boolean {
  const type = widget.type.toLowerCase();
  if (type === "dimensionexception") return row.hostcode !== undefined && !widget.showsKeyMembers;
  return type === "exceptiontimeseries" && row.rowType === "date" && Boolean(header.canSpawn);
}

function describeField(
  row: GridRow,
  column: GridColumn,
  isSelectable: boolean,
): TappedMember["dataFields"][number] {
  const { dataIndex, text, header } = column;
  const fieldValue = String(row[dataIndex] ?? "");
  return {
    fieldName: text,
    fieldValue,
    columnId: dataIndex,
    rowId: row.rowId,
    renderBarcode: Boolean(header.isShowBarcode) && BARCODE.test(fieldValue),
    isSelectable,
  };
}
