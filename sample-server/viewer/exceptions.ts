import { refuse } from "../routing.ts";
import { toKeyText } from "../widgets/drills/selections.ts";
import { askCounted, countedIn, countPassed } from "../widgets/exceptions.ts";
import { listExceptionColumns } from "../widgets/grids/exceptionColumns.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";
import type { WidgetView } from "../widgets/view.ts";
import type { OpenDashboard } from "./dashboard/OpenDashboard.ts";
import type { HandlerCall } from "./dataHandler.ts";
import { inPath, type ViewerRoutes } from "./routing.ts";

/** The columns of exception widgets, which count the members that reach a target. */
export const exceptions: ViewerRoutes = {
  "GET api/widgets/exception/:sid/:widgetId/groupColumns": inPath((dashboard, { path }) => {
    const view = findExceptions(dashboard, Number(path.widgetId));
    return view ? listExceptionColumns(view) : refuse(404, "This widget counts no exceptions.");
  }),
};

function findExceptions(dashboard: OpenDashboard, widgetId: number): WidgetView | undefined {
  const view = dashboard.lookAt(widgetId);
  return view?.widget.type === "dimensionexception" ? view : undefined;
}

/** Shows and hides columns. At least one must stay visible. */
export function chooseExceptionColumns({ dashboard, widgetId, fields }: HandlerCall): unknown {
  const view = findExceptions(dashboard, widgetId);
  const changes = toList(parse(fields.updatedColumnIndices)).map(toFields);
  const columns = {
    ...(view && listExceptionColumns(view)),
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
  const view = result && findExceptions(dashboard, widgetId);
  if (!view) return [];
  const counted = countedIn(view);
  const rows = askCounted(view, [], [time === "Last" ? view.rangeBefore : view.range]);
  const hostCodes = counted.members.flatMap(({ hostCode }, position) => {
    const { passed, all } = countPassed(view, rows.slice(position, position + 1));
    return all > 0 && passed > 0 === (result === "passed") ? [hostCode] : [];
  });
  return [{ widgetFilters: { dimension: { [toKeyText(counted)]: hostCodes } } }];
}
