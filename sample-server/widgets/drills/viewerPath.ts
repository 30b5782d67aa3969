import type { Filter } from "../../company/query.ts";
import type { WidgetView } from "../WidgetView.ts";
import { ALL_MEMBERS, describeDimension, findFilterMembers } from "./selections.ts";

/** Returns the members into which the user has drilled, followed by the group-by. */
export function describeViewerPath(view: WidgetView, levels: readonly object[]) {
  const { company, drill, by, features } = view;
  const isAtEnd = ({ dimension }: Filter) => dimension === by;
  const steps = drill.steps.filter((step) => !isAtEnd(step));
  const members = steps.map((step) => ({
    isByPathItem: false,
    memberName: nameMembers(step),
    dimName: step.dimension.name,
    keyDimension: describeDimension(company, step.dimension),
    hostCodes: step.hostCodes,
    menuOptions: {
      focusOn: step !== drill.steps.at(-1),
      clearMember: true,
      clearPath: true,
    },
  }));
  if (!by) return members;
  const selection = drill.steps.find(isAtEnd);
  // If the widget is grouped by a collection, users can't search for other members.
  const canSearch = features.widgetMemberSearch === true && !by.collection;
  const groupBy = {
    isByPathItem: true,
    keyDimension: describeDimension(company, by),
    hostCodes: selection?.hostCodes ?? [ALL_MEMBERS],
    firstByMembersList: levels,
    secondByMembersList: levels.slice(1),
    menuOptions: {
      viewBy: true,
      clearMember: selection !== undefined,
      drillIntoSelected: selection !== undefined && levels.length > 1,
      changeFilterGrid: canSearch,
      changeFilterChart: canSearch,
    },
  };
  return [...members, groupBy];
}

function nameMembers(step: Filter): string {
  const members = findFilterMembers(step);
  const [first] = members;
  return members.length === 1 && first ? first.name : `${members.length} members`;
}
