import { isObject, type JsonObject, toObject, withoutNulls } from "../../shared/core/json.ts";
import { readAmount, readList } from "../../shared/core/readers.ts";
import {
  field,
  flag,
  json,
  list,
  object,
  recordOf,
  sentList,
  sentObject,
  text,
  unsaved,
} from "../../shared/core/records.ts";
import { type KeyDimension, readKeyDimension } from "./keyDimension.ts";
import type { DashboardLink, WidgetProperties } from "./WidgetProperties.ts";

export interface WidgetContext {
  readonly isDrillDownAllowed?: boolean;
  /** Goes back to the server just as it came. What the client reads of it is `Widget.firstBy`. */
  readonly selectedFirstBy?: unknown;
  readonly [name: string]: unknown;
}

/** One widget of the open dashboard, as the server last described it. */
export class Widget extends recordOf({
  id: field((given) => Number(given)),
  type: text(),
  title: text(),
  isLoaded: flag(),
  message: text(),
  properties: object<WidgetProperties>(),
  context: sentObject<WidgetContext>(),
  chart: sentObject<JsonObject>(),
  grid: sentObject<JsonObject>(),
  swapGrid: sentObject<JsonObject>(),
  expandedGrid: sentObject<JsonObject>(),
  rangeGrid: sentObject<JsonObject>(),
  gridProperties: object<JsonObject>(),
  chartProperties: object<JsonObject>(),
  memberList: object<JsonObject>(),
  viewerPath: object<JsonObject>(),
  filters: list<JsonObject>(),
  breadcrumbFilters: list<JsonObject>(),
  selectedBys: sentList<JsonObject>(),
  /** The widgets whose member in focus this one follows: ids, or objects with ids (strict: `writeValue`). */
  linkedSourceWidgets: field(readList((given) => readAmount(isObject(given) ? given.id : given))),
  dashboardLinks: list<DashboardLink>(),
  coloredRanges: object<JsonObject>(),
  colorAxisSettings: object<JsonObject>(),
  /** Only answers that have changed them tell these. */
  dateSetups: list<JsonObject>(),
  tooltip: text(),
  tooltipData: object<JsonObject>(),
  canToggleWidget: json<boolean>(),
  /** Data that must be fetched anew before it is shown. It may never be told (strict: `leaveOutAge`). */
  chartDirty: json<boolean>(),
  gridDirty: json<boolean>(),
  navigationUrl: text(),
  defaultTitle: text(),
  supportsMultiBy: json<boolean>(),
  viewerSelectedMeasures: list<unknown>(),
  allowViewerMeasureSelection: json<boolean>(),
  isFocusControlledByAnyCollection: json<boolean>(),
  geoData: sentObject<JsonObject>(),
  /** A page that its designer wrote to show it, or why there is none. */
  customVisualizationHTML: json<string>(),
  customVisualizationMessage: json<string>(),
  tabs: list<JsonObject>(),
  activeTab: field(readAmount),
  /** The chart works out its axis ticks itself. */
  forceTickCalculations: unsaved(flag()),
}) {
  /** Its type as tables name it: the server's spelling varies. */
  get kind(): string {
    return this.type.toLowerCase();
  }

  /** Its grid as the server sent it: older ones have another name for it. */
  get sentGrid(): JsonObject | undefined {
    return this.swapGrid ?? this.grid;
  }

  /** It shows who is in focus in the other one. */
  follows({ id }: Widget): boolean {
    return this.linkedSourceWidgets?.includes(id) ?? false;
  }

  /** What it is grouped by. */
  get firstBy(): KeyDimension | undefined {
    return readKeyDimension(this.context?.selectedFirstBy);
  }

  /** What can be drilled into, in that order. */
  get drillableBys(): readonly KeyDimension[] {
    return (this.selectedBys ?? [])
      .filter(({ drillOrder }) => Number(drillOrder) > 0)
      .toSorted((one, other) => Number(one.drillOrder) - Number(other.drillOrder))
      .map((by) => readKeyDimension(by) ?? {});
  }

  /** It lists the members of a key one by one, not by dimension. */
  get isKeyListOn(): boolean {
    return toObject(this.context?.keyList).isListOn === true;
  }

  /** It is about one member at a time, in the form that it has now. */
  get isSingleMember(): boolean {
    const { properties, gridProperties, chartProperties } = this;
    if (!gridProperties || !chartProperties) return false;
    const own = properties?.mode === "grid" ? gridProperties : chartProperties;
    return own.isSingleMemberWidget === true;
  }

  /** The member that a drill goes into when none was tapped. */
  get memberToDrill(): JsonObject | undefined {
    const { context, isKeyListOn, memberList } = this;
    return objectIn(isKeyListOn ? context?.selectedKeyMember : memberList?.selectedMember);
  }

  /** The member that a widget of a single one shows. */
  get memberOnShow(): JsonObject | undefined {
    const { context, isKeyListOn, memberList } = this;
    if (!isKeyListOn) return objectIn(context?.selectedMember);
    return objectIn((memberList ?? context)?.selectedKeyMember);
  }

  /** The settings that a chart of this widget works on: a copy, free to be changed. */
  getWidgetInfo(): { [name: string]: unknown } | undefined {
    const info = this.chart?.widgetInfo;
    if (typeof info !== "object" || info === null) return undefined;
    const names = [
      "chartSeriesType",
      "dynamicAxisScaling",
      "chartSelectMode",
      "hideYAxis",
      "hideXAxis",
    ] as const;
    const fromProperties = names.map((name) => [name, this.properties?.[name]]);
    // What is null there is off, whatever the properties say.
    return withoutNulls({ ...Object.fromEntries(fromProperties), ...structuredClone(info) });
  }
}

function objectIn(given: unknown): JsonObject | undefined {
  return isObject(given) ? given : undefined;
}
