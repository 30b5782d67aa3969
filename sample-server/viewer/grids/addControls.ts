import { encodeHostCode } from "../../widgets/drills/hostCodes.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";
import { listMemberItems } from "../columns/menuItems.ts";
import type { WidgetChanges } from "../dashboard/changes.ts";

/**
 * Adds what the controls of the web viewer's grid need: the menus of the columns, and which members are
 * checked.
 */
export function addControls(grid: Fields, changes: WidgetChanges): Fields {
  const { checked = [], columns: settings = {} } = changes;
  const { headerMap, ...columns } = toFields(grid.columns);
  const isTurnedOver = toFields(grid.rows).renderHeaders === true;
  const records = toList(grid.records).map(toFields);
  const canOpen = records.some(({ leaf }) => leaf === false);
  const describe = (header: Fields, rowIndex: number): Fields => {
    if (isTurnedOver) return { ...header, ...describeMember(header, rowIndex) };
    if (header.dataIndex === "member") return { ...header, menuItems: listMemberItems(canOpen) };
    if (!header.isShowBarcode) return header;
    const isShowBarcode = !settings.withoutBars?.includes(String(header.dataIndex));
    const item = { name: "showBarcode", editor: true, viewer: true, checked: isShowBarcode };
    return { ...header, isShowBarcode, menuItems: [item] };
  };
  const headers = Object.entries(toFields(headerMap)).map(([id, header], index) => [
    id,
    { ...describe(toFields(header), index), userWidth: settings.widths?.[id] },
  ]);
  return {
    ...grid,
    columns: { ...columns, headerMap: Object.fromEntries(headers) },
    records: records.map((record) =>
      record.groupBy === 1
        ? { ...record, checked: checked.includes(String(record.hostcode)) }
        : record,
    ),
  };
}

/** If the columns are members, adds their codes and names. Columns with sums have none. */
function describeMember({ dataIndex, text, headerSubType }: Fields, rowIndex: number): Fields {
  if (headerSubType !== undefined || typeof dataIndex !== "string") return {};
  const encodedHostcode = encodeHostCode(dataIndex);
  return { hostcode: dataIndex, encodedHostcode, name: text, rowIndex };
}

/** In these widgets, a cell opens another widget. In all others, it leads to the next level. */
const SPAWNING = ["trend", "scattergram", "dimensionexception", "exceptiontimeseries"];

export function describeActions(type: string, { checked = [] }: WidgetChanges): Fields {
  const action = SPAWNING.includes(type.toLowerCase()) ? "spawn" : "drill";
  return {
    gridActions: { cell: action, selection: action },
    numCheckedMembers: checked.length,
  };
}
