import { findDimension } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import { describeDimension, findFilterMembers } from "../../widgets/drills/selections.ts";
import { type Fields, parseJson, toFields, toList } from "../../widgets/json.ts";
import type { WidgetView } from "../../widgets/WidgetView.ts";
import type { HandlerCall } from "../dataHandler.ts";
import { type ViewerRoutes, withDashboardInPath } from "../routing.ts";
import type { ColumnSettings } from "./ColumnSettings.ts";

const DELIMITERS: Readonly<Record<string, string>> = {
  pipe: " | ",
  backslash: " \\ ",
  frontslash: " / ",
  comma: ", ",
  dashed: " - ",
  longDash: " — ",
  colon: ": ",
  dot: " · ",
};

const MOST_LETTERS = 200;

/**
 * Returns the header above some dates, as the user has configured it. If it would be empty, it contains the
 * dates.
 */
export function writeHeader(
  view: WidgetView,
  index: number,
  dates: string,
  headers: ColumnSettings["headers"],
): string {
  const configuration = headers?.[index] ?? {};
  const { dateOption, userDefinedDateOptionLabel, delimiter, ...filters } = configuration;
  const date = dateOption === "userDefined" ? userDefinedDateOptionLabel : dates;
  const parts = [date, writeFilters(view, index, filters)];
  const header = parts
    .filter((part) => String(part ?? "").trim() !== "")
    .join(DELIMITERS[String(delimiter)] ?? DELIMITERS.pipe);
  return header || dates;
}

function writeFilters(view: WidgetView, index: number, filters: Fields): string {
  const { filterOption, userDefinedFilterOptionLabel, selectedFilterKeyDims } = filters;
  if (filterOption === "userDefined") return String(userDefinedFilterOptionLabel);
  if (filterOption !== "auto") return "";
  return toList(selectedFilterKeyDims)
    .map(toFields)
    .flatMap(({ keyId, dimId }) => findDimension(view.company, keyId, dimId) ?? [])
    .map((dimension) => {
      const names = nameMembers(view, index, dimension);
      return filters.prependKeyDimName === true ? `${dimension.name}: ${names}` : names;
    })
    .join(", ");
}

function nameMembers(view: WidgetView, index: number, dimension: Dimension): string {
  const { filters, drill, setups } = view;
  const ofDates = drill.filters.filter(({ dateSetupId }) => dateSetupId === setups[index]?.id);
  const found = [...filters, ...ofDates].filter((filter) => filter.dimension === dimension);
  const texts = found.map((filter) => {
    const names = findFilterMembers(filter).map(({ name }) => name);
    return `${filter.isExcluded ? "All but " : ""}${names.join(", ")}`;
  });
  return texts.join(", ") || "All";
}

/** Stores the configuration of a header, which dialogs send as JSON. */
export function customizeHeader({ dashboard, widgetId, fields }: HandlerCall): unknown {
  const configuration = toFields(parseJson(fields.customHeaderConfiguration));
  const { userDefinedDateOptionLabel, userDefinedFilterOptionLabel } = configuration;
  const labels = [userDefinedDateOptionLabel, userDefinedFilterOptionLabel];
  if (labels.some((label) => String(label).length > MOST_LETTERS)) {
    return { errorMessage: `A header has at most ${MOST_LETTERS} letters.` };
  }
  const known = dashboard.changesOf(widgetId).columns?.headers;
  const headers = { ...known, [Number(fields.dateSetupIndex)]: configuration };
  return dashboard.change(widgetId, { columns: { headers } });
}

/**
 * The dimensions by which the whole dashboard can be filtered. Users can add them to a header before they use
 * them as filters.
 */
export const filterDimensions: ViewerRoutes = {
  "GET api/dashboards/:sid/filter-dimensions": withDashboardInPath(
    ({ content }, { state: { company } }) =>
      (content.filters ?? []).map((id, index) => {
        const { keyId, keyName, dimId, dimName } = describeDimension(
          company,
          company.dimensions[id],
        );
        return {
          id: index + 1,
          keyDimension: { keyId, keyName, dimensionId: dimId ?? -1, dimensionName: dimName },
        };
      }),
  ),
};
