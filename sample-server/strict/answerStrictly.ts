import { type Call, type Handler, refuse } from "../routing.ts";
import { isDataWidget } from "../widgets/answer.ts";
import { parse, toFields, toList } from "../widgets/json.ts";
import { isListOf, readKeys, writeBare } from "./writeBare.ts";

/** Imitates a server that sends only what clients can rely on. */
export function answerStrictly<C extends Call>(call: C, handle: Handler<C>): unknown {
  if (namesForgotten(call)) return refuse(500, "This dashboard is not open.");
  const texts = Object.entries(call.fields).map(([name, text]) => [name, readKeys(text)]);
  const read = completeChoices({ ...call, fields: Object.fromEntries(texts) });
  const isLoad = asksOnly(read);
  const whole = handle(isLoad && loadsTooMany(read) ? askForFirst(read) : sendMore(read));
  const answer = leaveOutHandle(read, whole);
  const { operation } = call.request;
  if (read.fields.subAction === "offlineSync") return writeBare(operation, leaveOutTexts(answer));
  if (!isUpdate(read)) return writeBare(operation, answer);
  if (read.fields.memberSearchText) return writeBare(operation, leaveOutChosen(answer));
  const told = isLoad ? callOthersUnloaded(read, answer) : leaveOutEmptyWidgets(answer);
  return writeBare(operation, leaveOutFrames(told));
}

/**
 * Whether the request contains a handle that the server has forgotten. After a restart, clients must open
 * their dashboards again.
 */
function namesForgotten({ fields, request, state }: Call): boolean {
  const isAboutDashboard = request.operation.startsWith("dashboard/");
  return isAboutDashboard && Boolean(fields.sid) && !state.opened.has(fields.sid ?? "");
}

/**
 * Servers list only some members of a long filter. If a client sends exactly these back, they stand for all
 * members of the filter.
 */
function completeChoices<C extends Call>(call: C): C {
  const { fields, state } = call;
  const before = state.opened.get(fields.sid ?? "")?.fields.workspaceFilters;
  if (!before || !fields.workspaceFilters) return call;
  const known = toFields(toFields(parse(before)).dimension);
  const selections = toFields(parse(fields.workspaceFilters));
  const complete = ([key, given]: [string, unknown]) => {
    const isSame = isListOf(toList(given), toList(known[key]));
    return [key, isSame ? known[key] : given];
  };
  const dimension = Object.fromEntries(
    Object.entries(toFields(selections.dimension)).map(complete),
  );
  const workspaceFilters = JSON.stringify({ ...selections, dimension });
  return { ...call, fields: { ...fields, workspaceFilters } };
}

/** Whether the user has changed nothing since the last answer. */
function asksOnly({ fields, state }: Call): boolean {
  const opened = state.opened.get(fields.sid ?? "");
  const isSame = (name: string) => fields[name] === opened?.fields[name];
  const isBare = fields.subAction === undefined && fields.dateSetup === undefined;
  return isBare && isSame("widgets") && isSame("workspaceFilters");
}

/**
 * Whether a client that shows one widget at a time requests several. With a free layout, clients always show
 * all widgets.
 */
function loadsTooMany({ fields, state }: Call): boolean {
  const opened = state.opened.get(fields.sid ?? "");
  return (
    opened !== undefined &&
    fields.requestSingleLayout === "true" &&
    toList(parse(fields.widgetIds)).length > 1 &&
    opened.dashboard.makeContent().layout !== "dl"
  );
}

function askForFirst<C extends Call>(call: C): C {
  const [first] = toList(parse(call.fields.widgetIds));
  return { ...call, fields: { ...call.fields, widgetIds: JSON.stringify([first]) } };
}

/** When a link opens one widget, servers also send the front widgets of the other slots. */
function sendMore<C extends Call>(call: C): C {
  const { fields, request } = call;
  const isLink = request.operation === "dashboard/update" && !fields.sid && fields.widgetStates;
  return isLink ? { ...call, fields: { ...fields, requestSingleLayout: "false" } } : call;
}

const WITHOUT_FIGURES = ["content", "html", "image"];

/** Leaves out widgets without figures, because they haven't changed since the dashboard opened. */
function leaveOutTexts(answer: unknown): unknown {
  const { widgets, ...others } = toFields(answer);
  const hasFigures = (widget: unknown) => !WITHOUT_FIGURES.includes(String(toFields(widget).type));
  return widgets ? { ...others, widgets: toList(widgets).filter(hasFigures) } : answer;
}

/**
 * From the result of a member search, leaves out the selected members. Clients got them with the whole list.
 */
function leaveOutChosen(answer: unknown): unknown {
  const { memberSearchResults } = toFields(answer);
  return memberSearchResults ? { memberSearchResults } : answer;
}

/**
 * Adds all other widgets of the dashboard as not loaded. Clients must not conclude that these have changed.
 */
function callOthersUnloaded({ fields, state }: Call, answer: unknown): unknown {
  const { widgets, ...others } = toFields(answer);
  const content = state.opened.get(fields.sid ?? "")?.dashboard.makeContent();
  if (!widgets || !content) return answer;
  const told = new Set(toList(widgets).map((widget) => toFields(widget).id));
  const unloaded = content.widgets
    .filter((widget) => isDataWidget(widget) && !told.has(widget.id))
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
function isUpdate({ fields, request }: Call): boolean {
  const isWhole = fields.useGlobalFilterSet || !(fields.widgetId ?? fields.widgetIds);
  return (
    request.operation === "dashboard/update" &&
    !isWhole &&
    [undefined, "applyFilters", "applyGridSetup"].includes(fields.subAction)
  );
}

/** Leaves out the handle if the client has sent it. */
function leaveOutHandle({ fields }: Call, answer: unknown): unknown {
  const { sid, ...others } = toFields(answer);
  return sid && sid === fields.sid ? others : answer;
}

/** Leaves out titles and links, which clients got when the dashboard opened. */
function leaveOutFrames(answer: unknown): unknown {
  const { widgets, ...others } = toFields(answer);
  if (!widgets) return answer;
  const frameless = toList(widgets).map((widget) => {
    const { title: _, dashboardLinks: __, linkedSourceWidgets: ___, ...content } = toFields(widget);
    return content;
  });
  return { ...others, widgets: frameless };
}
