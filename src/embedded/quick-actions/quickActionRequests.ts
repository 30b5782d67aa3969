import { type JsonObject, toObject, toObjects } from "../../shared/core/json.ts";
import { readNumber } from "../../shared/core/readers.ts";
import type { HostApi, WidgetId } from "../host/HostApi.ts";
import { answerIfDashboardOpen } from "../host/page.ts";
import { request, throwRefusal } from "../host/request.ts";
import type { QuickAction, QuickActionPage } from "./QuickAction.ts";

/** A running action, with everything that it may need. */
export interface Task {
  readonly action: QuickAction;
  readonly page: QuickActionPage;
  readonly hostApi: HostApi;
  /** The key and dimension of the last filter that was created by this series of actions. */
  readonly selectedKeyDimCreated: JsonObject | undefined;
  /** Whether the user has closed the picker or selected another action since. */
  readonly isAbandoned: () => boolean;
}

/** A value that the user can choose, as the server sent it. */
export type ActionValue = JsonObject;

const fetchValues = ({ action }: Task, body: object) => post(action.apiFetch, body);
const submitValues = ({ action, page }: Task, body: object) =>
  answerIfDashboardOpen(post(action.apiSubmit, body), page.dashboardSessionId);

/** Sends a request. An empty answer counts as a refusal without a reason. */
async function post(address = "", body: object): Promise<unknown> {
  return (await request(address, { method: "POST", body })) ?? throwRefusal(undefined);
}

/** The server expects a number here, but the page may have the id as text. */
const readWidgetId = ({ page: { widgetId } }: Task) => readNumber(widgetId) ?? widgetId;

const widgetFieldsOf = (task: Task) => ({
  dashboardSessionId: task.page.dashboardSessionId,
  widgetId: readWidgetId(task),
});

export async function fetchMeasures(task: Task): Promise<readonly ActionValue[]> {
  return toObjects(toObject(await fetchValues(task, widgetFieldsOf(task))).measures);
}

export async function fetchDashboards(task: Task): Promise<readonly ActionValue[]> {
  const body = { widgetId: readWidgetId(task), meta: task.action.meta };
  return toObjects(await fetchValues(task, body));
}

export async function fetchCubes(task: Task): Promise<readonly ActionValue[]> {
  const { dashboardSessionId } = task.page;
  return toObjects(toObject(await fetchValues(task, { dashboardSessionId })).cubes);
}

export async function fetchGroupBys(task: Task): Promise<readonly ActionValue[]> {
  return toObjects(toObject(await fetchValues(task, widgetFieldsOf(task))).availableBys);
}

export async function fetchFilterMembers(task: Task): Promise<readonly ActionValue[]> {
  const { dashboardSessionId, widgetId } = widgetFieldsOf(task);
  const { keyId, dimId } = task.selectedKeyDimCreated ?? {};
  const filterItem = { widgetId, keyId, dimId };
  const filterRetrievalParams = {
    filteredRequested: true,
    filterGroupBy: true,
    widgetId,
    filterItem,
  };
  const body = { dashboardSessionId, filterRetrievalParams, widgetId };
  return toObjects(toObject(await fetchValues(task, body)).members);
}

export async function fetchWidgetTypes({ hostApi, page }: Task): Promise<readonly ActionValue[]> {
  const widgetType = page.selectedWidget?.widgetType ?? "";
  return toObjects(hostApi.getAnalysisSectionWidgetTypes?.(widgetType));
}

export async function addMeasures(task: Task, measures: readonly ActionValue[]): Promise<void> {
  showWidgetResponse(task, await submitValues(task, { ...widgetFieldsOf(task), measures }));
}

export async function changeCube(task: Task, [cube]: readonly ActionValue[]): Promise<void> {
  showWidgetResponse(task, await submitValues(task, { ...widgetFieldsOf(task), cube }));
}

export async function changeGroupBys(task: Task, groupBys: readonly ActionValue[]): Promise<void> {
  showDashboardResponse(task, await submitValues(task, { ...widgetFieldsOf(task), groupBys }));
}

export async function openDashboard(
  task: Task,
  [dashboard]: readonly ActionValue[],
): Promise<void> {
  const { dashboardSessionId, clientMode } = task.page;
  const { dashboardId } = dashboard ?? {};
  const answer = await submitValues(task, { dashboardId, dashboardSessionId, clientMode });
  // If the user has closed the picker, the current dashboard must stay open.
  if (task.isAbandoned() || answer === undefined) return;
  task.hostApi.openDashboardCallback?.({ responseText: JSON.stringify(answer) });
}

/** If there is already such a filter, it gets these members. */
export async function createOrUpdateFilter(
  task: Task,
  keyDimension: ActionValue | undefined,
  members: readonly ActionValue[] = [],
): Promise<void> {
  const selectedMembers = members.map(({ name, hostcode }) => ({
    description: name,
    hostCode: hostcode,
  }));
  showDashboardResponse(
    task,
    await submitValues(task, { ...widgetFieldsOf(task), keyDimension, selectedMembers }),
  );
}

/** Returns the id of the new widget. */
export async function createWidget(task: Task): Promise<WidgetId | undefined> {
  const { action, page } = task;
  const type = action.subKey?.toLowerCase();
  const config = page.widgetConfigs.find(
    ({ widgetType }) => String(widgetType).toLowerCase() === type,
  );
  const answer = await submitValues(task, {
    dashboardSessionId: page.dashboardSessionId,
    addWidgetConfig: { ...config, x: 0, y: 0, action: "Create" },
  });
  showDashboardResponse(task, answer);
  const id = toObjects(toObject(answer).widgets).at(-1)?.id;
  return typeof id === "number" || typeof id === "string" ? id : undefined;
}

export async function changeWidgetType(task: Task, [type]: readonly ActionValue[]): Promise<void> {
  task.hostApi.changeWidgetType?.(String(type?.widgetType), task.page.widgetId);
}

/**
 * Changes a property of the widget. `subKey` is the name of another field of the action, which contains the
 * name of the property.
 */
export async function updateWidgetProperty(task: Task): Promise<undefined> {
  const { subKey = "", value, ...fields } = task.action;
  const { dashboardSessionId, widgetId } = task.page;
  const properties = { [String(fields[subKey])]: value };
  task.hostApi.updateWidgetProperty?.({ dashboardSessionId, widgetId, properties });
}

export async function clearWorkspace({ hostApi }: Task): Promise<undefined> {
  hostApi.clearWorkspace?.();
}

/** The promise resolves when the page has selected the widget. */
export function focusWidget(hostApi: HostApi, id: WidgetId): Promise<void> {
  return new Promise((resolve) =>
    hostApi.selectWidget ? hostApi.selectWidget(id, resolve) : resolve(),
  );
}

function showWidgetResponse({ hostApi }: Task, answer: unknown): void {
  if (answer !== undefined) hostApi.handleWidgetResponse?.(answer);
}

function showDashboardResponse({ hostApi }: Task, answer: unknown): void {
  if (answer !== undefined)
    hostApi.handleDashboardResponse?.({ responseText: JSON.stringify(answer) });
}
