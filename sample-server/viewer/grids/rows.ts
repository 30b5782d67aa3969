import { parseJson, toList } from "../../widgets/json.ts";
import type { HandlerCall } from "../dataHandler.ts";
import { describeExpansion } from "./describeGrid.ts";
import { writeOwnFigures } from "./ownFigures.ts";

/**
 * Returns the rows below the expanded one. If the page already has them, this only stores that they are
 * expanded.
 */
export function expandRows({ dashboard, widgetId, fields }: HandlerCall): unknown {
  const { pathToExpand = "", requestExpansionRows } = fields;
  if (requestExpansionRows === "true") {
    const answer = dashboard.expandRow(widgetId, pathToExpand);
    if (answer.errorMessage) return answer;
    const ownFigures = dashboard.ownFiguresOf(widgetId);
    return describeExpansion(answer, (records) => writeOwnFigures(records, ownFigures));
  }
  const { expanded = [] } = dashboard.changesOf(widgetId);
  dashboard.trackRows(widgetId, [...expanded, ...readPaths(fields)]);
  return true;
}

export function collapseRows({ dashboard, widgetId, fields }: HandlerCall): unknown {
  const closed = readPaths(fields);
  const { expanded = [] } = dashboard.changesOf(widgetId);
  dashboard.trackRows(
    widgetId,
    expanded.filter((path) => !closed.includes(path)),
  );
  return true;
}

/** Returns each path as JSON text, because the grid's rows contain it in this format. */
function readPaths({ pathsToUpdateTrackingOn }: HandlerCall["fields"]): string[] {
  return toList(parseJson(pathsToUpdateTrackingOn)).map((path) => JSON.stringify(path));
}
