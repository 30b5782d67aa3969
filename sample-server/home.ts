import type { ReceivedRequest } from "./requests.ts";
import type { SignedInCall, SignedInRoutes } from "./routing.ts";
import { parse, toFields, toList } from "./widgets/json.ts";
import { readDimension } from "./widgets/selections.ts";

export const home: SignedInRoutes = {
  "home/globalFilters": describeGlobalFilters,
};

const NO_FILTER = {
  dimensionSelections: {},
  equivSelection: "",
  dateSelection: "",
  excludeMap: {},
};

/** The filters that a user has locked for all dashboards. */
function describeGlobalFilters({ session, state }: SignedInCall): unknown {
  const { globalFilter = NO_FILTER } = session.user;
  const keys = Object.keys(toFields(globalFilter.dimensionSelections));
  const names = keys.map((key) => {
    const [keyId, dimId] = key.split(" ").map(Number);
    return [key, { keyDimName: readDimension(state.company, { keyId, dimId })?.name ?? key }];
  });
  return { globalFilter, keyDimIdToGlobalFilterInfoMap: Object.fromEntries(names) };
}

/** They come with the filters of a dashboard as these are applied; each member is a JSON text. */
export function readGlobalFilter(fields: ReceivedRequest["fields"]) {
  if (fields.subAction !== "applyFilters" || !fields.globalFilterSetDimensions) return undefined;
  const dimensions = Object.entries(toFields(parse(fields.globalFilterSetDimensions)));
  return {
    dimensionSelections: Object.fromEntries(
      dimensions.map(([key, members]) => [
        key,
        toList(members).map((member) => (typeof member === "string" ? parse(member) : member)),
      ]),
    ),
    equivSelection: fields.globalFilterSetEquiv ?? "",
    dateSelection: fields.globalFilterSetDate ?? "",
    excludeMap: toFields(parse(fields.globalFilterExcludeMap)),
  };
}
