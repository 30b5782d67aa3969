import type { JsonObject } from "../../shared/core/json.ts";
import { isTranslationOf } from "../../shared/text/serverTexts.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { DashboardResponse } from "../dashboard/DashboardResponse.ts";
import { decodeMembers } from "../widgets/decodeMembers.ts";
import { Filter, type FilterOption } from "../widgets/Filter.ts";

const OLD_FILTER_WIDGETS = ["equivFilter", "dimensionFilter", "dateFilter"];

/**
 * Whether an item in the server's list of widgets is a filter. Some servers without `privateCollections` send
 * filters there (strict: `putFiltersAmongWidgets`). Their ids can be the same as those of widgets.
 */
export function isFilterSentAsWidget({ type }: JsonObject): boolean {
  return OLD_FILTER_WIDGETS.includes(String(type));
}

/**
 * Adds an empty list if the answer has none, because some servers only send filters as widgets. Call this
 * only for a dashboard that opens: in later answers, no list means no change.
 */
export function addMissingFilterList(
  response: DashboardResponse,
  hasCollections: boolean,
): DashboardResponse {
  const { filters = [], filterList = filters } = response;
  return { ...response, ...(hasCollections ? { filterList } : { filters }) };
}

/**
 * Returns the filters in an answer, or undefined if the answer has no list of filters. `sentCodes` contains the
 * host codes that the client has sent. The server returns these unchanged, so they must not be decoded.
 */
export function readFilters(
  response: DashboardResponse,
  hasCollections: boolean,
  texts: Texts,
  sentCodes: readonly unknown[] = [],
): readonly Filter[] | undefined {
  const list = hasCollections ? response.filterList : response.filters;
  if (!list) return undefined;
  const widgets = response.widgets?.filter(isFilterSentAsWidget);
  const filters = [...list, ...(widgets ?? [])].map((item) => new Filter(item));
  const known = new Set(sentCodes);
  for (const filter of filters) {
    if (filter.type === "filterWidget") {
      filter.members = filter.members && decodeMembers(filter.members, known);
    }
    if (filter.type === "equivWidget") addPriceOptions(filter, response, texts);
    if (filter.type === "dateWidget") addDateOptions(filter, response);
  }
  return filters;
}

function addDateOptions(filter: Filter, { dateFilter }: DashboardResponse): void {
  if (!dateFilter) return;
  const { value: applied = "", dateFilter: { dates = [] } = {} } = dateFilter;
  const option = dates.find((date) => date === applied);
  addSelectedMember(filter, applied, optionValue(option));
  filter.options = dates;
}

/** Sets the prices that the user can select. Adds the option "None" if the server doesn't list it. */
function addPriceOptions(filter: Filter, { equivFilter }: DashboardResponse, texts: Texts): void {
  if (!equivFilter) return;
  const { value: applied = "", equivFilter: { equivs = [] } = {} } = equivFilter;
  const none = texts.IDS_MOD_EQUIV_NONE;
  if (isTranslationOf("IDS_MOD_EQUIV_NONE", applied)) addSelectedMember(filter, none, "");
  else
    addSelectedMember(
      filter,
      applied,
      optionValue(equivs.find(({ description }) => description === applied)),
    );
  const all = equivs.some(({ value }) => value === "")
    ? equivs
    : [{ name: none, value: "", description: none }, ...equivs];
  filter.options = all.map(({ name = "", value, description = "" }) => ({
    name: description,
    value: value ?? name,
    description,
  }));
}

function optionValue(option: FilterOption | undefined): string {
  return typeof option === "object" ? (option.value ?? option.name ?? "") : (option ?? "");
}

function addSelectedMember(filter: Filter, name: string, value: string): void {
  const members = filter.members ?? [];
  if (members.some((member) => member.value === value)) return;
  filter.members = [...members, { name, value, selected: true }];
}
