import type { DashboardRequest } from "../../dashboards/openDashboard.ts";
import type { ServerState, Session } from "../../ServerState.ts";
import { type Now, UNCHANGED } from "./changes.ts";

/** The web viewer shows all widgets at once, and stores the paths of members as text. */
const FEATURES = {
  lazyLoadWidgets: false,
  rowTotalsSeparate: true,
  usesMemberList: true,
  hasSparklines: true,
  showsShares: true,
  expandsWhole: true,
};

/**
 * Describes the state of the dashboard as a request of the phone client, so that the same code can answer
 * both.
 */
export function writeRequest(
  sid: string,
  state: ServerState,
  { dataSet, user }: Session,
  { content, filters, recipientFilters, changes }: Now,
  more: Readonly<Record<string, string>> = {},
): DashboardRequest {
  const widgets = content.widgets.map(({ id }) => {
    const { downLevels, sort, expanded, checked } = changes.get(id) ?? UNCHANGED;
    const rows = { expandedMembers: expanded, checkedMembers: checked };
    // Request all rows. The page is cut from them later.
    return { id, downLevels, sort, ...rows, gridPageSize: Number.MAX_SAFE_INTEGER };
  });
  const features = Object.entries(dataSet.features).map(([name, value]) => [name, value === true]);
  return {
    sid,
    fields: {
      sid,
      widgets: JSON.stringify(widgets),
      ...(filters && { workspaceFilters: JSON.stringify(filters) }),
      ...(recipientFilters && {
        recipientFilters: JSON.stringify(recipientFilters.select(filters ?? {})),
      }),
      ...more,
    },
    features: { ...Object.fromEntries(features), ...FEATURES },
    isAdvancedViewer: user.isAdvancedViewer,
    findByPath: (path) => state.catalogue.dashboards.find((each) => each.path === path),
  };
}
