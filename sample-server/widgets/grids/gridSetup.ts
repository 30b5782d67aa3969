import { MEASURES, type MeasureId } from "../../company/measures.ts";
import type { DataWidget } from "../definition.ts";
import { type Fields, parseJson, toFields, toList } from "../json.ts";
import type { WidgetView } from "../WidgetView.ts";
import type { Column, ColumnGroup } from "./columns.ts";

/** Columns with differences are hidden until the user shows them. */
const HIDDEN_AT_FIRST = "diff_";

const MEASURE_IDS = Object.keys(MEASURES) as MeasureId[];

export function isColumnShown({ grid }: DataWidget, dataIndex: string): boolean {
  return grid?.columns?.[dataIndex] ?? !dataIndex.startsWith(HIDDEN_AT_FIRST);
}

/** Adds the menus for choosing columns to the headers of groups and columns. */
export function addColumnMenus(view: WidgetView, groups: readonly ColumnGroup[]): ColumnGroup[] {
  const { setups, widget } = view;
  return groups.map((group) => ({
    ...group,
    ...(group.id === "this" && { menu: listMeasureItems(widget) }),
    columns: group.columns.map((column) => ({
      ...column,
      menu: listColumnItems(view, column),
      ...(widget.type === "multicomparative" && {
        header: { dateSetupId: setups[group.setup ?? 0]?.id, groupName: group.text },
      }),
    })),
  }));
}

function listMeasureItems({ measures }: DataWidget) {
  return MEASURE_IDS.map((id) => ({
    name: "this",
    displayName: MEASURES[id].name,
    dataIndex: `this_${MEASURES[id].id}`,
    state: measures.includes(id),
  }));
}

function listColumnItems({ widget }: WidgetView, { measure: { id, baseFigures } }: Column) {
  const describe = (name: string, displayName: string, kind: string) => {
    const dataIndex = `${kind}_${id}`;
    return { name, displayName, dataIndex, state: isColumnShown(widget, dataIndex) };
  };
  const inGroup = { groupingId: 1 };
  const differences = [
    { ...describe("diff", "Difference", "diff"), ...inGroup },
    { ...describe("percentchange", "Change in %", "change"), ...inGroup },
  ];
  const main = {
    ...describe("this", "Compare with Last Year", "this"),
    ...inGroup,
    dataIndex2: `last_${id}`,
    state: differences.some(({ state }) => state),
  };
  const isExpanded = widget.grid?.expanded?.includes(`this_${id}`) ?? false;
  const expand = { ...describe("expand", "Show Parts", "this"), state: isExpanded };
  const canExpand = baseFigures.length > 1 && !widget.grid?.isSwapped;
  return [
    { name: "sort", displayName: "Sort" },
    describe("last", "Last Year", "last"),
    main,
    ...differences,
    ...(canExpand ? [expand] : []),
  ];
}

/** Returns the widget with the columns that the user has selected in these menus. */
export function applyGridSetup(widget: DataWidget, gridSetup: string | undefined): DataWidget {
  const { addedOrRemovedMeasures, measureExpansion } = toFields(parseJson(gridSetup));
  const changes = toList(addedOrRemovedMeasures).map(toFields);
  const isRemoval = ({ removedColumnDataIndex }: Fields) => removedColumnDataIndex !== undefined;
  // Add measures before removing others, because the user may have replaced the only one.
  const inOrder = [...changes.filter((each) => !isRemoval(each)), ...changes.filter(isRemoval)];
  const changed = inOrder.reduce(changeColumns, widget);
  const { dataIndex, expanded } = toFields(measureExpansion);
  if (typeof dataIndex !== "string") return changed;
  const others = (changed.grid?.expanded ?? []).filter((other) => other !== dataIndex);
  return {
    ...changed,
    grid: { ...changed.grid, expanded: expanded === true ? [...others, dataIndex] : others },
  };
}

function changeColumns(widget: DataWidget, change: Fields): DataWidget {
  const { dataIndex, dataIndex2, removedColumnDataIndex, addDiff, addPercentChange } = change;
  if (typeof removedColumnDataIndex === "string")
    return setColumnVisible(widget, removedColumnDataIndex, false);
  if (typeof dataIndex !== "string") return widget;
  if (typeof dataIndex2 !== "string") return setColumnVisible(widget, dataIndex, true);
  // If the change names two columns, it concerns the differences between them.
  const withDifference = addDiff
    ? setColumnVisible(widget, dataIndex.replace("this", "diff"), true)
    : widget;
  return addPercentChange
    ? setColumnVisible(withDifference, dataIndex.replace("this", "change"), true)
    : withDifference;
}

/**
 * Shows or hides a column. For a measure, this includes the figures with which it is compared, and also
 * applies to the chart.
 */
function setColumnVisible(widget: DataWidget, dataIndex: string, isVisible: boolean): DataWidget {
  const measure = MEASURE_IDS.find((id) => dataIndex === `this_${MEASURES[id].id}`);
  if (!measure) {
    const columns = { ...widget.grid?.columns, [dataIndex]: isVisible };
    return { ...widget, grid: { ...widget.grid, columns } };
  }
  const others = widget.measures.filter((id) => id !== measure);
  const [first, ...more] = isVisible ? [...others, measure] : others;
  return first
    ? { ...widget, measures: [first, ...more] }
    : { ...widget, failure: "A widget needs at least one measure." };
}
