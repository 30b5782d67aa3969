import { isObject, type JsonObject, toObject, withoutNulls } from "../../shared/core/json.ts";
import { readList, readNumber } from "../../shared/core/readers.ts";
import {
  defineRecord,
  field,
  flag,
  json,
  list,
  object,
  rawList,
  rawObject,
  text,
  unsaved,
} from "../../shared/core/records.ts";
import { type KeyDimension, readKeyDimension } from "./keyDimension.ts";
import type { DashboardLink, WidgetProperties } from "./WidgetProperties.ts";

export interface WidgetContext {
  readonly isDrillDownAllowed?: boolean;
  /** The group-by in the server's format, which is sent back unchanged. To read it, use `Widget.firstBy`. */
  readonly selectedFirstBy?: unknown;
  readonly [name: string]: unknown;
}

/** A widget of the open dashboard, as the server last described it. */
export class Widget extends defineRecord({
  id: field((data) => Number(data)),
  type: text(),
  title: text(),
  isLoaded: flag(),
  message: text(),
  properties: object<WidgetProperties>(),
  context: rawObject<WidgetContext>(),
  chart: rawObject<JsonObject>(),
  grid: rawObject<JsonObject>(),
  swapGrid: rawObject<JsonObject>(),
  expandedGrid: rawObject<JsonObject>(),
  rangeGrid: rawObject<JsonObject>(),
  gridProperties: object<JsonObject>(),
  chartProperties: object<JsonObject>(),
  memberList: object<JsonObject>(),
  viewerPath: object<JsonObject>(),
  filters: list<JsonObject>(),
  breadcrumbFilters: list<JsonObject>(),
  selectedBys: rawList<JsonObject>(),
  /**
   * The widgets whose focused member this widget shows. The server sends their ids, or objects with ids
   * (strict: `changeValueFormat`).
   */
  linkedSourceWidgets: field(readList((data) => readNumber(isObject(data) ? data.id : data))),
  dashboardLinks: list<DashboardLink>(),
  coloredRanges: object<JsonObject>(),
  colorAxisSettings: object<JsonObject>(),
  /** Only sent after the date setups of the widget have changed. */
  dateSetups: list<JsonObject>(),
  tooltip: text(),
  tooltipData: object<JsonObject>(),
  canToggleWidget: json<boolean>(),
  /**
   * Whether the figures of the chart are outdated. `gridDirty` says the same about the grid. Some servers
   * never send these fields (strict: `leaveOutDirtyFlags`).
   */
  chartDirty: json<boolean>(),
  gridDirty: json<boolean>(),
  navigationUrl: text(),
  defaultTitle: text(),
  supportsMultiBy: json<boolean>(),
  viewerSelectedMeasures: list<unknown>(),
  allowViewerMeasureSelection: json<boolean>(),
  isFocusControlledByAnyCollection: json<boolean>(),
  geoData: rawObject<JsonObject>(),
  /**
   * The page of a designer that draws the widget. If there is none, `customVisualizationMessage` gives the
   * reason.
   */
  customVisualizationHTML: json<string>(),
  customVisualizationMessage: json<string>(),
  tabs: list<JsonObject>(),
  activeTab: field(readNumber),
  /** The chart should calculate its axis ticks itself. */
  forceTickCalculations: unsaved(flag()),
}) {
  /** The type in lower case, because servers write it differently. */
  get kind(): string {
    return this.type.toLowerCase();
  }

  /** The unprocessed grid from the server. Older servers send it in another field. */
  get rawGrid(): JsonObject | undefined {
    return this.swapGrid ?? this.grid;
  }

  /** Whether this widget shows the member that is focused in the other widget. */
  isLinkedTo({ id }: Widget): boolean {
    return this.linkedSourceWidgets?.includes(id) ?? false;
  }

  /** The key and dimension whose members the widget shows. */
  get firstBy(): KeyDimension | undefined {
    return readKeyDimension(this.context?.selectedFirstBy);
  }

  /** The keys and dimensions through which the user drills down, in this order. */
  get drillableBys(): readonly KeyDimension[] {
    return (this.selectedBys ?? [])
      .filter(({ drillOrder }) => Number(drillOrder) > 0)
      .toSorted((one, other) => Number(one.drillOrder) - Number(other.drillOrder))
      .map((by) => readKeyDimension(by) ?? {});
  }

  /** Whether the widget shows the members of a key itself, not those of one of its dimensions. */
  get showsKeyMembers(): boolean {
    return toObject(this.context?.keyList).isListOn === true;
  }

  /** Whether the widget shows only one member at a time, in its current mode. */
  get showsSingleMember(): boolean {
    const { properties, gridProperties, chartProperties } = this;
    if (!gridProperties || !chartProperties) return false;
    const own = properties?.mode === "grid" ? gridProperties : chartProperties;
    return own.isSingleMemberWidget === true;
  }

  /** The member to drill into if the user has not tapped one. */
  get memberToDrill(): JsonObject | undefined {
    const { context, showsKeyMembers, memberList } = this;
    return objectOrUndefined(
      showsKeyMembers ? context?.selectedKeyMember : memberList?.selectedMember,
    );
  }

  /** The visible member of a widget that shows only one member at a time. */
  get shownMember(): JsonObject | undefined {
    const { context, showsKeyMembers, memberList } = this;
    if (!showsKeyMembers) return objectOrUndefined(context?.selectedMember);
    return objectOrUndefined((memberList ?? context)?.selectedKeyMember);
  }

  /** Returns a copy of the chart's settings, which the caller may change. */
  copyChartSettings(): { [name: string]: unknown } | undefined {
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
    // If a setting is null, it is off, even if `properties` has a value for it.
    return withoutNulls({ ...Object.fromEntries(fromProperties), ...structuredClone(info) });
  }
}

function objectOrUndefined(value: unknown): JsonObject | undefined {
  return isObject(value) ? value : undefined;
}
