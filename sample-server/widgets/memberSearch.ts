import { findFilterMembers, readDimension } from "./drills/selections.ts";
import { parseJson } from "./json.ts";
import { makeSearchTest, readMemberSearch } from "./memberTest.ts";
import { listMembersWithFigures, type WidgetView } from "./WidgetView.ts";

const MAX_RESULTS = 1000;

/**
 * Finds members for a filter of the widget, or for its group-by. Members are left out if other filters leave
 * them without figures.
 */
export function searchMembers(view: WidgetView, fields: Readonly<Record<string, string>>) {
  const filtered = readDimension(view.company, parseJson(fields.filterItem));
  const dimension = filtered ?? view.by;
  if (!dimension) return { memberSearchResults: [], selectedMemberResults: [] };
  // Ignore filters of the same key, so that the user can choose another region even if stores are filtered.
  const others = view.filters.filter((filter) =>
    filtered ? filter.dimension.key !== filtered.key : filter.dimension !== dimension,
  );
  const found = listMembersWithFigures(view, dimension, [view.range], others)
    .map(({ member }) => member)
    .filter(makeSearchTest(readMemberSearch(fields.memberSearchText, fields)));
  const selected = view.filters.filter((filter) => filter.dimension === filtered);
  return {
    memberSearchResults: found.slice(0, Number(fields.maxResults ?? MAX_RESULTS)),
    selectedMemberResults: selected.flatMap(findFilterMembers),
  };
}
