import type { Texts } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { listDateSetups } from "../../widget-dialogs/dates/DateSetup.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { formatMeasureNames } from "./formatMeasureNames.ts";
import {
  type DateRangeInfo,
  type FilterInfo,
  readTooltipData,
  type TooltipData,
} from "./tooltipData.ts";

type WidgetSettingName =
  | "groupByBtn"
  | "measuresField"
  | "sortInfo"
  | "dateSetups"
  | "startDate"
  | "endDate"
  | "startDate2"
  | "endDate2"
  | "modifiers"
  | "filtersBtn";

/** A setting in the card of a widget, such as its dates. The value can contain line breaks. */
export interface WidgetSetting {
  readonly name: WidgetSettingName;
  readonly label: string;
  readonly value: string;
  readonly containsMarkup?: true;
}

/** Returns the settings that the card of a widget shows. Leaves out those without a value. */
export function listWidgetSettings(
  widget: Widget,
  texts: Texts,
  hasDateSetups = false,
): readonly WidgetSetting[] {
  const data = readTooltipData(widget.tooltipData);
  const ranges = hasDateSetups ? [] : (data?.dateRanges ?? []);
  const [first = "", second = "", third = "", fourth = ""] = ranges.map(formatRange);
  const setups = hasDateSetups ? listDateSetups(widget).map(({ label }) => label) : [];
  return withoutEmptyFields<WidgetSetting>([
    { name: "groupByBtn", label: texts.IDS_BTN_BY, value: formatGroupBys(widget, texts, data) },
    {
      name: "measuresField",
      label: texts.MEASURES,
      value: formatMeasureNames(widget, texts) ?? "",
    },
    {
      name: "sortInfo",
      label: texts.IDS_BTN_SORT,
      value: data?.sortInfo ?? "",
      containsMarkup: true,
    },
    { name: "dateSetups", label: texts.IDS_ST_DATE_RANGE, value: setups.join("\n") },
    { name: "startDate", label: texts.IDS_ST_DATE_RANGE, value: first },
    { name: "endDate", label: texts.IDS_DL_VERSUS, value: second },
    { name: "startDate2", label: texts.IDS_ST_DATE_RANGE, value: third },
    { name: "endDate2", label: texts.IDS_DL_VERSUS, value: fourth },
    {
      name: "modifiers",
      label: texts.IDS_BTN_MODIFIERS,
      value: formatModifiers(data, texts),
      containsMarkup: true,
    },
    {
      name: "filtersBtn",
      label: texts.IDS_BTN_DIM_FILTERS,
      value: data ? formatFilters(data, texts) : "",
      containsMarkup: true,
    },
  ]);
}

export function withoutEmptyFields<Field extends { readonly value: string }>(
  fields: readonly Field[],
): readonly Field[] {
  return fields.filter(({ value }) => value !== "");
}

/**
 * Returns the names of the group-bys. For a cross tab that only has a cross-by, returns "None". With an empty
 * text, the setting would disappear, and the user could no longer add group-bys.
 */
function formatGroupBys({ selectedBys = [] }: Widget, texts: Texts, data?: TooltipData): string {
  if (!data) return "";
  const { groupBys, groupBy } = data;
  const all = groupBys ?? (groupBy ? [groupBy] : []);
  const none = selectedBys.length > 0 ? texts.IDS_BTN_FILTER_NONE_N : "";
  return all.map(({ displayText }) => displayText).join(" / ") || none;
}

function formatRange({ startString, endString, unitString }: DateRangeInfo): string {
  const days = [startString, endString].filter(Boolean).join(" - ");
  return unitString ? `${days} (${unitString})` : days;
}

function formatModifiers(data: TooltipData = {}, texts: Texts): string {
  const { conversionTables = [], dateSelectorInactive, filtersInactive } = data;
  const lines = [
    dateSelectorInactive ? texts.DATE_SELECTOR_INACTIVE : "",
    filtersInactive ? texts.FILTERS_INACTIVE : "",
    conversionTables.join(", "),
  ];
  return lines.filter(Boolean).join("\n");
}

function formatFilters({ filters = [] }: TooltipData, texts: Texts): string {
  const lines = filters.map((filter) => formatFilter(filter, texts));
  return lines.join("\n") || texts.IDS_BTN_FILTER_NONE_N;
}

function formatFilter({ keyDim = {}, filters = [] }: FilterInfo, texts: Texts): string {
  const { keyDescription, dimensionDescription } = keyDim;
  const name = [keyDescription, dimensionDescription].filter(Boolean).join(".");
  const parts = filters.map(({ collectionName, dynamicFilter, members = [], exclude }) => {
    const names = members.map((member) => member.name || member.hostCode).join(", ");
    const collection = [escapeMarkup(collectionName ?? ""), dynamicFilter]
      .filter(Boolean)
      .join(" ");
    const excluding = exclude ? `${texts.FILTER_EXCLUDING} ` : "";
    // The server may leave out the members of a collection.
    if (names === "") return collection && excluding + collection;
    return [collection, excluding + escapeMarkup(names)].filter(Boolean).join(" : ");
  });
  return `${escapeMarkup(name)}: ${parts.join("\n")}`;
}
