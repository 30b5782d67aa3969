import { findMembers, readDimension } from "./drills/selections.ts";
import { parse } from "./json.ts";
import { makeMemberTest, readSearch } from "./memberTest.ts";
import { listMembers, type WidgetView } from "./view.ts";

const MOST_RESULTS = 1000;

/**
 * Finds members for a filter of the widget, or for its group-by. Members are left out if other filters leave
 * them without figures.
 */
export function searchMembers(view: WidgetView, fields: Readonly<Record<string, string>>) {
  const filtered = readDimension(view.company, parse(fields.filterItem));
  const dimension = filtered ?? view.by;
  if (!dimension) return { memberSearchResults: [], selectedMemberResults: [] };
  // Ignore filters of the same key, so that the user can choose another region even if stores are filtered.
  const others = view.filters.filter((filter) =>
    filtered ? filter.dimension.key !== filtered.key : filter.dimension !== dimension,
  );
  const found = listMembers(view, dimension, [view.range], others)
    .map(({ member }) => member)
    .filter(makeMemberTest(readSearch(fields.memberSearchText, fields)));
  const selected = view.filters.filter((filter) => filter.dimension === filtered);
  return {
    memberSearchResults: found.slice(0, Number(fields.maxResults ?? MOST_RESULTS)),
    selectedMemberResults: selected.flatMap(findMembers),
  };
}
