import { type Call, type Handler, refuse } from "../routing.ts";
import { parseJson, toFields, toList } from "../widgets/json.ts";
import { isDataWidget } from "../widgets/WidgetAnswer.ts";
import { isShortenedList, restoreKeys, toMinimalAnswer } from "./toMinimalAnswer.ts";

/** Imitates a server that sends only what clients can rely on. */
export function answerStrictly<C extends Call>(call: C, handle: Handler<C>): unknown {
  if (hasForgottenHandle(call)) return refuse(500, "This dashboard is not open.");
  const texts = Object.entries(call.fields).map(([name, text]) => [name, restoreKeys(text)]);
  const restored = completeFilters({ ...call, fields: Object.fromEntries(texts) });
  const isLoad = hasNoChanges(restored);
  const fullAnswer = handle(
    isLoad && requestsTooManyWidgets(restored)
      ? requestFirstWidget(restored)
      : requestAllFrontWidgets(restored),
  );
  const answer = leaveOutHandle(restored, fullAnswer);
  const { operation } = call.request;
  if (restored.fields.subAction === "offlineSync")
    return toMinimalAnswer(operation, leaveOutWidgetsWithoutFigures(answer));
  if (!isWidgetUpdate(restored)) return toMinimalAnswer(operation, answer);
  if (restored.fields.memberSearchText)
    return toMinimalAnswer(operation, leaveOutSelectedMembers(answer));
  const withoutEmpty = isLoad ? addUnloadedWidgets(restored, answer) : leaveOutEmptyWidgets(answer);
  return toMinimalAnswer(operation, leaveOutTitlesAndLinks(withoutEmpty));
}

/**
 * Whether the request contains a handle that the server has forgotten. After a restart, clients must open
 * their dashboards again.
 */
function hasForgottenHandle({ fields, request, state }: Call): boolean {
  const isAboutDashboard = request.operation.startsWith("dashboard/");
  return isAboutDashboard && Boolean(fields.sid) && !state.openDashboards.has(fields.sid ?? "");
}

/**
 * Servers list only some members of a long filter. If a client sends exactly these back, they stand for all
 * members of the filter.
 */
function completeFilters<C extends Call>(call: C): C {
  const { fields, state } = call;
  const previousFilters = state.openDashboards.get(fields.sid ?? "")?.fields.workspaceFilters;
  if (!previousFilters || !fields.workspaceFilters) return call;
  const allMembers = toFields(toFields(parseJson(previousFilters)).dimension);
  const selections = toFields(parseJson(fields.workspaceFilters));
  const complete = ([key, members]: [string, unknown]) => {
    const isSame = isShortenedList(toList(members), toList(allMembers[key]));
    return [key, isSame ? allMembers[key] : members];
  };
  const dimension = Object.fromEntries(
    Object.entries(toFields(selections.dimension)).map(complete),
  );
  const workspaceFilters = JSON.stringify({ ...selections, dimension });
  return { ...call, fields: { ...fields, workspaceFilters } };
}

/** Whether the user has changed nothing since the last answer. */
function hasNoChanges({ fields, state }: Call): boolean {
  const opened = state.openDashboards.get(fields.sid ?? "");
  const isSame = (name: string) => fields[name] === opened?.fields[name];
  const isPlainUpdate = fields.subAction === undefined && fields.dateSetup === undefined;
  return isPlainUpdate && isSame("widgets") && isSame("workspaceFilters");
}

/**
 * Whether a client that shows one widget at a time requests several. With a free layout, clients always show
 * all widgets.
 */
function requestsTooManyWidgets({ fields, state }: Call): boolean {
  const opened = state.openDashboards.get(fields.sid ?? "");
  return (
    opened !== undefined &&
    fields.requestSingleLayout === "true" &&
    toList(parseJson(fields.widgetIds)).length > 1 &&
    opened.dashboard.makeContent().layout !== "dl"
  );
}

function requestFirstWidget<C extends Call>(call: C): C {
  const [first] = toList(parseJson(call.fields.widgetIds));
  return { ...call, fields: { ...call.fields, widgetIds: JSON.stringify([first]) } };
}

/** When a link opens one widget, servers also send the front widgets of the other slots. */
function requestAllFrontWidgets<C extends Call>(call: C): C {
  const { fields, request } = call;
  const isLink = request.operation === "dashboard/update" && !fields.sid && fields.widgetStates;
  return isLink ? { ...call, fields: { ...fields, requestSingleLayout: "false" } } : call;
}

const WITHOUT_FIGURES = ["content", "html", "image"];

/** Leaves out widgets without figures, because they haven't changed since the dashboard opened. */
function leaveOutWidgetsWithoutFigures(answer: unknown): unknown {
  const { widgets, ...others } = toFields(answer);
  const hasFigures = (widget: unknown) => !WITHOUT_FIGURES.includes(String(toFields(widget).type));
  return widgets ? { ...others, widgets: toList(widgets).filter(hasFigures) } : answer;
}

/**
 * From the result of a member search, leaves out the selected members. Clients got them with the whole list.
 */
function leaveOutSelectedMembers(answer: unknown): unknown {
  const { memberSearchResults } = toFields(answer);
  return memberSearchResults ? { memberSearchResults } : answer;
}

/**
 * Adds all other widgets of the dashboard as not loaded. Clients must not conclude that these have changed.
 */
function addUnloadedWidgets({ fields, state }: Call, answer: unknown): unknown {
  const { widgets, ...others } = toFields(answer);
  const content = state.openDashboards.get(fields.sid ?? "")?.dashboard.makeContent();
  if (!widgets || !content) return answer;
  const includedIds = new Set(toList(widgets).map((widget) => toFields(widget).id));
  const unloaded = content.widgets
    .filter((widget) => isDataWidget(widget) && !includedIds.has(widget.id))
    .map(({ id, type }) => ({ id, type, isLoaded: false }));
  return { ...others, widgets: [...toList(widgets), ...unloaded] };
}

/** After a change, leaves out the widgets that no longer have figures. */
function leaveOutEmptyWidgets(answer: unknown): unknown {
  const { widgets, ...others } = toFields(answer);
  return widgets
    ? { ...others, widgets: toList(widgets).filter((widget) => !toFields(widget).message) }
    : answer;
}

/**
 * Whether the request only updates widgets. If it changes the type or mode of a widget, the answer describes
 * the widget completely.
 */
function isWidgetUpdate({ fields, request }: Call): boolean {
  const isWholeDashboard = fields.useGlobalFilterSet || !(fields.widgetId ?? fields.widgetIds);
  return (
    request.operation === "dashboard/update" &&
    !isWholeDashboard &&
    [undefined, "applyFilters", "applyGridSetup"].includes(fields.subAction)
  );
}

/** Leaves out the handle if the client has sent it. */
function leaveOutHandle({ fields }: Call, answer: unknown): unknown {
  const { sid, ...others } = toFields(answer);
  return sid && sid === fields.sid ? others : answer;
}

/** Leaves out titles and links, which clients got when the dashboard opened. */
function leaveOutTitlesAndLinks(answer: unknown): unknown {
  const { widgets, ...others } = toFields(answer);
  if (!widgets) return answer;
  const frameless = toList(widgets).map((widget) => {
    const { title: _, dashboardLinks: __, linkedSourceWidgets: ___, ...content } = toFields(widget);
    return content;
  });
  return { ...others, widgets: frameless };
}
