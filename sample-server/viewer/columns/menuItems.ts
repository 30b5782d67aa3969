import type { Column, ColumnGroup } from "../../widgets/grids/columns.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";
import { canMix, isMix } from "./addedColumns.ts";
import type { ColumnSettings } from "./ColumnSettings.ts";
import { isTrend, listTrendItems } from "./sparklines.ts";

/** Groups whose columns show the difference between two dates. */
const COMPARING = ["diff", "change"];
const MOST_DELTAS = 12;

interface MenuItem {
  readonly name: string;
  readonly editor: boolean;
  readonly viewer: boolean;
  readonly checked?: boolean;
}

const SEPARATOR: MenuItem = { name: "separator", editor: true, viewer: true };

/** Items for users who edit the dashboard, and for those who only view it. */
const forAll = (...names: readonly string[]): readonly MenuItem[] =>
  names.map((name) => ({ name, editor: true, viewer: true }));
const forEditors = (...names: readonly string[]): readonly MenuItem[] =>
  names.map((name) => ({ name, editor: true, viewer: false }));

/** Returns the menu items of the header above dates. Other groups have no menu. */
export function listDateItems({ id }: ColumnGroup, { widget }: WidgetView): readonly MenuItem[] {
  if (id.startsWith("period")) return forAll("showComp");
  if (id !== "this" && !id.startsWith("dates")) return [];
  const ofFirst = id === "this" ? [...forAll("editDateRange"), ...forEditors("changeOrder")] : [];
  const ofWidget = widget.ignoresFilters ? [] : forEditors("filterDateRange");
  return [...forEditors("customizeHeader"), ...ofFirst, ...ofWidget];
}

export function listColumnItems(
  column: Column,
  group: ColumnGroup,
  view: WidgetView,
  settings: ColumnSettings,
): readonly MenuItem[] {
  const { dataIndex } = column;
  if (isTrend(group)) return [...forEditors(...listTrendItems(view)), ...forEditors("remove")];
  const isMarked = !settings.unmarked?.includes(dataIndex);
  const isOfDate = group.text === undefined && dataIndex.startsWith("period");
  return [
    ...forAll("sortAscending", "sortDescending", "customSort"),
    SEPARATOR,
    ...forEditors("precision", "highlight"),
    ...forAll("showGraph").map((item) => ({ ...item, checked: isMarked })),
    // In a swapped grid, each row shows its dates.
    ...(view.widget.grid?.isSwapped ? forEditors("customizeHeader") : []),
    SEPARATOR,
    ...(isOfDate ? forAll("showComp") : []),
    ...(view.widget.grid?.isSwapped ? [] : listFurther(column, group, view)),
    SEPARATOR,
    ...forEditors("remove"),
  ];
}

/** Returns the menu items for columns that can be calculated from this one. */
function listFurther(column: Column, { id }: ColumnGroup, view: WidgetView): readonly MenuItem[] {
  const { grid, isCompared } = view.widget;
  const { baseFigures } = column.measure;
  const isExpanded = grid?.expanded?.includes(column.dataIndex);
  const hasParts = isCompared && id === "this" && baseFigures.length > 1;
  return [
    ...(hasParts ? forAll(isExpanded ? "collapse" : "expand") : []),
    ...forEditors(id === "last" ? "this" : "last", ...(isMix(column) ? [] : ["delta"])),
    ...(canMix(column) ? forEditors("mix") : []),
    ...forEditors("average"),
    ...(listTrendItems(view).length > 0 ? forEditors("groupBySpark") : []),
    ...forEditors(...listTrendItems(view)),
    ...(COMPARING.includes(id) ? forEditors("temporalOverride") : []),
  ];
}

/** Returns the columns with which this one can be compared, which are those with the same unit. */
export function listDeltas({ dataIndex, measure }: Column, groups: readonly ColumnGroup[]) {
  const isAlike = (other: Column) =>
    other.measure.unit === measure.unit && !other.findColor && !other.write && !isMix(other);
  return groups
    .flatMap(({ text, columns }) =>
      columns
        .filter((other) => other.dataIndex !== dataIndex && isAlike(other))
        .map((other) => ({
          item1: text === undefined ? other.text : `${other.text}, ${text}`,
          item2: other.dataIndex,
        })),
    )
    .slice(0, MOST_DELTAS);
}

/** Returns the menu items of the column with the members' names. */
export function listMemberItems(canOpen: boolean): readonly MenuItem[] {
  const sorts = [
    "sortAscending",
    "sortDescending",
    "sortHostCodeAscending",
    "sortHostCodeDescending",
    "customSort",
  ];
  return [...forAll(...sorts), ...(canOpen ? [SEPARATOR, ...forAll("collapseAll")] : [])];
}
