import type { Company } from "../company/company.ts";
import { type Call, refuse } from "../routing.ts";
import { decodeHostCode } from "../widgets/drills/hostCodes.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";
import { changeColumns, columnActions } from "./columns/columnActions.ts";
import { customizeHeader } from "./columns/headerTexts.ts";
import type { WidgetChanges } from "./dashboard/changes.ts";
import type { OpenDashboard } from "./dashboard/OpenDashboard.ts";
import { changeExceptionColumns, readExceptionStep } from "./exceptions.ts";
import { describeMembers } from "./filters/recipientFilters.ts";
import { collapseRows, expandRows } from "./grids/rows.ts";
import { type ViewerCall, withOpenDashboard } from "./routing.ts";
import { spawnWidget } from "./spawnWidget.ts";

/** A request about a widget, with its decoded form fields. */
export interface HandlerCall {
  readonly dashboard: OpenDashboard;
  readonly widgetId: number;
  readonly fields: Call["fields"];
  readonly company: Company;
}

type HandlerAction = (call: HandlerCall) => unknown;

/** The functions for each `action` of a request. */
const ACTIONS: Readonly<Record<string, HandlerAction>> = {
  updateWidgetContext,
  updateDashboardContext: spawnWidget,
  expandrow: expandRows,
  collapserow: collapseRows,
  getKeyDimMembers: describeMembers,
  setCustomDateHeader: customizeHeader,
  ...columnActions,
};

/** Performs the action that the form contains. Most actions return the changed widget. */
export function answerDataHandler(call: ViewerCall): unknown {
  const { fields } = call;
  const { action = "" } = fields;
  const handler = Object.hasOwn(ACTIONS, action) ? ACTIONS[action] : undefined;
  if (!handler) return refuse(400, `There is no action ${action}.`);
  return withOpenDashboard(call, fields.SID ?? fields.sid, (dashboard) =>
    handler({ dashboard, widgetId: Number(fields.widgetId), fields, company: call.state.company }),
  );
}

function updateWidgetContext(call: HandlerCall): unknown {
  const changed = changeColumns(call);
  if (changed !== undefined) return changed;
  const { dashboard, widgetId, fields } = call;
  if (fields.updatedColumnIndices) return changeExceptionColumns(call);
  const changes = dashboard.changesOf(widgetId);
  return dashboard.change(widgetId, {
    ...readStep(changes, call),
    ...readPageAndSort(fields),
    ...readCheckedMembers(changes, fields),
    ...(fields.properties && {
      properties: { ...changes.properties, ...toFields(parseJson(fields.properties)) },
    }),
  });
}

/** Returns the host codes of the checked members, whose figures are added up. */
function readCheckedMembers({ checked = [] }: WidgetChanges, fields: Call["fields"]) {
  const { newlyCheckedMembers, newlyUncheckedMembers } = fields;
  if (newlyCheckedMembers === undefined && newlyUncheckedMembers === undefined) return {};
  const readCodes = (members: string | undefined) =>
    Object.keys(toFields(parseJson(members))).flatMap((code) => decodeHostCode(code) ?? []);
  const unchecked = new Set(readCodes(newlyUncheckedMembers));
  const all = new Set([...checked, ...readCodes(newlyCheckedMembers)]);
  return { checked: [...all].filter((code) => !unchecked.has(code)) };
}

/**
 * Reads whether the user drills down into a member or goes up again. The widget then shows other members, so
 * none of them is selected or checked.
 */
function readStep({ downLevels }: WidgetChanges, call: HandlerCall): Partial<WidgetChanges> {
  const step = call.fields.uplevel === "true" ? { isUplevel: true } : readDrill(call.fields);
  if (!step) return {};
  const steps = [...downLevels, ...readExceptionStep(call), step];
  return { downLevels: steps, page: 1, selected: undefined, checked: [] };
}

function readDrill(fields: Call["fields"]): Fields | undefined {
  const path = toList(parseJson(fields.focusPath));
  if (path.length > 0) return { drillActions: path };
  const { hostCode, updatePathKeyId, updatePathDimId } = fields;
  if (!hostCode || hostCode === "null") return undefined;
  return { keyId: readId(updatePathKeyId), dimId: readId(updatePathDimId), hostCode };
}

function readId(text: string | undefined): number | undefined {
  return text && Number.isFinite(Number(text)) ? Number(text) : undefined;
}

/** Reads the page and the sort order of the grid. A new sort order starts with the first page. */
function readPageAndSort(fields: Call["fields"]): Partial<WidgetChanges> {
  const page = Number(fields.newGridPage ?? fields.NewGridPage);
  const [sort] = toList(parseJson(fields.sort)).map(toFields);
  if (!sort) return page > 0 ? { page } : {};
  const { property, direction, isHostCode, isUserSet = true } = sort;
  const item1 = direction === "ASC" ? "ASCENDING" : "DESCENDING";
  return { page: page > 0 ? page : 1, sort: { item1, item2: property, isHostCode, isUserSet } };
}
