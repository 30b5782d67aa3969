import type { MeasureId } from "../../company/measures.ts";
import { DATA_TYPE_NAMES, DATA_TYPES, type DataTypeName } from "../dataTypes.ts";
import type { DataWidget } from "../definition.ts";
import type { Fields } from "../json.ts";
import { fitMeasuresToType } from "./measureList.ts";

const TYPES = DATA_TYPE_NAMES.flatMap((type) => {
  const { addWidgetEntry } = DATA_TYPES[type];
  return addWidgetEntry ? [{ ...addWidgetEntry, type }] : [];
});

/** The types of widgets that users can add. Clients get this list at the sign-in. */
export const ADD_WIDGET_CONFIGS = [
  ...TYPES.map(({ widgetType, displayName, isFixed = false }) => ({
    widgetType,
    displayName,
    category: "Data",
    subcategory: null,
    analysisToolkit: !isFixed,
  })),
  { widgetType: "content", displayName: "Text", category: "Content", analysisToolkit: false },
];

/** Returns the settings that explore mode offers for a type of widget. */
export function describeExploreSettings(type: DataTypeName, hasMultiBy: boolean) {
  const isMap = type === "geoWidget";
  const hasMembers = !isMap && !DATA_TYPES[type].hasNoMembers;
  return {
    toolkitSectionConfigs: { exploreBasic: {}, exploreAdvanced: { gridSettings: hasMembers } },
    toolkitSubsectionConfigs: {
      groupBy: hasMembers,
      date: !isMap,
      measures: !isMap,
      scattergram: type === "scattergram",
      equiv: !isMap,
    },
    availableGroupViews: hasMembers ? describeGroupViews(hasMultiBy) : [],
  };
}

function describeGroupViews(hasMultiBy: boolean) {
  // Without `multiBy`, clients get the swapped arrangement from this entry, too.
  if (!hasMultiBy) return [{ item1: "Standard", item2: "firstBy", item3: "measure", item4: false }];
  return [
    { title: "Standard", rowsGroupedBy: "firstBy", columnsGroupedBy: "measure" },
    { title: "Swapped", rowsGroupedBy: "measure", columnsGroupedBy: "firstBy" },
  ];
}

/** Changes the type of the widget, but keeps its measures and group-bys. */
export function switchAnalysisType(widget: DataWidget, { newWidgetType }: Fields): DataWidget {
  const found = TYPES.find(({ widgetType }) => widgetType === newWidgetType);
  if (!found || found.isFixed) return { ...widget, failure: "There is no such analysis." };
  const { type } = found;
  // Drop the settings that only fit the previous type.
  const { crossBy, drawnAs, axisLimits, properties = {}, ...widgetSettings } = widget;
  const { chartSeriesType, graphOrientation, showPercent, ...others } = properties;
  const by = widget.by ?? (["region", "store", "department"] as const);
  const innerBy = type === "crosstab" ? (by[1] ?? "department") : undefined;
  const changed = fitMeasuresToType({
    ...widgetSettings,
    type,
    by,
    properties: others,
    ...(innerBy && { crossBy: innerBy }),
  });
  return type === "scattergram"
    ? { ...changed, measures: addSecondMeasure(changed.measures) }
    : changed;
}

/** A scattergram needs two measures. */
function addSecondMeasure(measures: DataWidget["measures"]): DataWidget["measures"] {
  const [first, ...others] = measures;
  const second: MeasureId = first === "marginRate" ? "sales" : "marginRate";
  return others.length > 0 ? measures : [first, second];
}
