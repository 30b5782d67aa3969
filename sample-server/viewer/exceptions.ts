import { refuse } from "../routing.ts";
import { formatDimensionIds } from "../widgets/drills/selections.ts";
import { countPassed, getCountedDimension, queryCountedMembers } from "../widgets/exceptions.ts";
import { listColumnVisibility } from "../widgets/grids/exceptionColumns.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";
import type { WidgetView } from "../widgets/WidgetView.ts";
import type { OpenDashboard } from "./dashboard/OpenDashboard.ts";
import type { HandlerCall } from "./dataHandler.ts";
import { type ViewerRoutes, withDashboardInPath } from "./routing.ts";

/** The columns of exception widgets, which count the members that reach a target. */
export const exceptionRoutes: ViewerRoutes = {
  "GET api/widgets/exception/:sid/:widgetId/groupColumns": withDashboardInPath(
    (dashboard, { path }) => {
      const view = findExceptionView(dashboard, Number(path.widgetId));
      return view ? listColumnVisibility(view) : refuse(404, "This widget counts no exceptions.");
    },
  ),
};

function findExceptionView(dashboard: OpenDashboard, widgetId: number): WidgetView | undefined {
  const view = dashboard.lookAt(widgetId);
  return view?.widget.type === "dimensionexception" ? view : undefined;
}

/** Shows and hides columns. At least one must stay visible. */
export function changeExceptionColumns({ dashboard, widgetId, fields }: HandlerCall): unknown {
  const view = findExceptionView(dashboard, widgetId);
  const changes = toList(parseJson(fields.updatedColumnIndices)).map(toFields);
  const columns = {
    ...(view && listColumnVisibility(view)),
    ...Object.fromEntries(changes.map(({ id, newState }) => [String(id), newState === true])),
  };
  if (!Object.values(columns).includes(true)) {
    return { errorMessage: "A widget needs at least one column." };
  }
  return dashboard.redefine(widgetId, ({ grid, ...widget }) => ({
    ...widget,
    grid: { ...grid, columns: { ...grid?.columns, ...columns } },
  }));
}

/**
 * Returns a step that shows only the members that have passed or failed, in the current or the previous
 * period.
 */
export function readExceptionStep({ dashboard, widgetId, fields }: HandlerCall): Fields[] {
  const [, result, time] =
    /^(passed|failed)(This|Last)$/.exec(fields.exceptionColumnType ?? "") ?? [];
  const view = result && findExceptionView(dashboard, widgetId);
  if (!view) return [];
  const counted = getCountedDimension(view);
  const rows = queryCountedMembers(view, [], [time === "Last" ? view.rangeBefore : view.range]);
  const hostCodes = counted.members.flatMap(({ hostCode }, position) => {
    const { passed, all } = countPassed(view, rows.slice(position, position + 1));
    return all > 0 && passed > 0 === (result === "passed") ? [hostCode] : [];
  });
  return [{ widgetFilters: { dimension: { [formatDimensionIds(counted)]: hostCodes } } }];
}
