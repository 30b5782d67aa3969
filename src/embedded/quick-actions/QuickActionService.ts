import { type JsonObject, toObject, toObjects } from "../../shared/core/json.ts";
import { readAmount } from "../../shared/core/readers.ts";
import type { HostApi, WidgetId } from "../host/HostApi.ts";
import { forOpenDashboard } from "../host/page.ts";
import { refuse, request } from "../host/request.ts";
import type { QuickAction, QuickActionPage } from "./QuickAction.ts";

/** A running action, with everything that it may need. */
export interface Task {
  readonly action: QuickAction;
  readonly page: QuickActionPage;
  readonly hostApi: HostApi;
  /** The key and dimension of the last filter that was created by this series of actions. */
  readonly selectedKeyDimCreated: JsonObject | undefined;
  /** Whether the user has closed the picker or chosen another action since. */
  readonly isLeft: () => boolean;
}

/** A value that the user can choose, as the server sent it. */
export type Entry = JsonObject;

const fetchFor = ({ action }: Task, body: object) => ask(action.apiFetch, body);
const submitFor = ({ action, page }: Task, body: object) =>
  forOpenDashboard(ask(action.apiSubmit, body), page.dashboardSessionId);

/** Sends a request. An empty answer counts as a refusal without a reason. */
async function ask(address = "", body: object): Promise<unknown> {
  return (await request(address, { method: "POST", body })) ?? refuse(undefined);
}

/** The server expects a number here, but the page may have the id as text. */
const readWidgetId = ({ page: { widgetId } }: Task) => readAmount(widgetId) ?? widgetId;

const nameWidget = (task: Task) => ({
  dashboardSessionId: task.page.dashboardSessionId,
  widgetId: readWidgetId(task),
});

export async function fetchMeasures(task: Task): Promise<readonly Entry[]> {
  return toObjects(toObject(await fetchFor(task, nameWidget(task))).measures);
}

export async function fetchDashboards(task: Task): Promise<readonly Entry[]> {
  const body = { widgetId: readWidgetId(task), meta: task.action.meta };
  return toObjects(await fetchFor(task, body));
}

export async function fetchCubes(task: Task): Promise<readonly Entry[]> {
  const { dashboardSessionId } = task.page;
  return toObjects(toObject(await fetchFor(task, { dashboardSessionId })).cubes);
}

export async function fetchGroupBys(task: Task): Promise<readonly Entry[]> {
  return toObjects(toObject(await fetchFor(task, nameWidget(task))).availableBys);
}

export async function fetchFilterMembers(task: Task): Promise<readonly Entry[]> {
  const { dashboardSessionId, widgetId } = nameWidget(task);
  const { keyId, dimId } = task.selectedKeyDimCreated ?? {};
  const filterItem = { widgetId, keyId, dimId };
  const filterRetrievalParams = {
    filteredRequested: true,
    filterGroupBy: true,
    widgetId,
    filterItem,
  };
  const body = { dashboardSessionId, filterRetrievalParams, widgetId };
  return toObjects(toObject(await fetchFor(task, body)).members);
}

export async function fetchWidgetTypes({ hostApi, page }: Task): Promise<readonly Entry[]> {
  const widgetType = page.selectedWidget?.widgetType ?? "";
  return toObjects(hostApi.getAnalysisSectionWidgetTypes?.(widgetType));
}

export async function submitMeasures(task: Task, measures: readonly Entry[]): Promise<void> {
  showWidget(task, await submitFor(task, { ...nameWidget(task), measures }));
}

export async function submitCube(task: Task, [cube]: readonly Entry[]): Promise<void> {
  showWidget(task, await submitFor(task, { ...nameWidget(task), cube }));
}

export async function submitGroupBys(task: Task, groupBys: readonly Entry[]): Promise<void> {
  showDashboard(task, await submitFor(task, { ...nameWidget(task), groupBys }));
}

export async function openDashboard(task: Task, [dashboard]: readonly Entry[]): Promise<void> {
  const { dashboardSessionId, clientMode } = task.page;
  const { dashboardId } = dashboard ?? {};
  const answer = await submitFor(task, { dashboardId, dashboardSessionId, clientMode });
  // If the user has closed the picker, the current dashboard must stay open.
  if (task.isLeft() || answer === undefined) return;
  task.hostApi.openDashboardCallback?.({ responseText: JSON.stringify(answer) });
}

/** Creates a filter. If it already exists, it gets these members. */
export async function createFilter(
  task: Task,
  keyDimension: Entry | undefined,
  members: readonly Entry[] = [],
): Promise<void> {
  const selectedMembers = members.map(({ name, hostcode }) => ({
    description: name,
    hostCode: hostcode,
  }));
  showDashboard(
    task,
    await submitFor(task, { ...nameWidget(task), keyDimension, selectedMembers }),
  );
}

/** Returns the id of the new widget. */
export async function createWidget(task: Task): Promise<WidgetId | undefined> {
  const { action, page } = task;
  const type = action.subKey?.toLowerCase();
  const config = page.widgetConfigs.find(
    ({ widgetType }) => String(widgetType).toLowerCase() === type,
  );
  const answer = await submitFor(task, {
    dashboardSessionId: page.dashboardSessionId,
    addWidgetConfig: { ...config, x: 0, y: 0, action: "Create" },
  });
  showDashboard(task, answer);
  const id = toObjects(toObject(answer).widgets).at(-1)?.id;
  return typeof id === "number" || typeof id === "string" ? id : undefined;
}

export async function changeWidgetType(task: Task, [type]: readonly Entry[]): Promise<void> {
  task.hostApi.changeWidgetType?.(String(type?.widgetType), task.page.widgetId);
}

/** The name of the property is in a field of the action, and `subKey` is the name of that field. */
export async function updateWidgetProperty(task: Task): Promise<undefined> {
  const { subKey = "", value, ...fields } = task.action;
  const { dashboardSessionId, widgetId } = task.page;
  const properties = { [String(fields[subKey])]: value };
  task.hostApi.updateWidgetProperty?.({ dashboardSessionId, widgetId, properties });
}

export async function clearWorkspace({ hostApi }: Task): Promise<undefined> {
  hostApi.clearWorkspace?.();
}

/** Settles when the page has selected the widget. */
export function focusWidget(hostApi: HostApi, id: WidgetId): Promise<void> {
  return new Promise((resolve) =>
    hostApi.selectWidget ? hostApi.selectWidget(id, resolve) : resolve(),
  );
}

function showWidget({ hostApi }: Task, answer: unknown): void {
  if (answer !== undefined) hostApi.handleWidgetResponse?.(answer);
}

function showDashboard({ hostApi }: Task, answer: unknown): void {
  if (answer !== undefined)
    hostApi.handleDashboardResponse?.({ responseText: JSON.stringify(answer) });
}
