import { toObjects } from "../../shared/core/json.ts";
import type { WidgetId } from "../host/HostApi.ts";
import type { DispatchedAction } from "./QuickAction.ts";
import type { ActionValue, Task } from "./quickActionRequests.ts";
import * as service from "./quickActionRequests.ts";

/** An action for which the user selects values from a list. */
export interface ChoiceKind {
  readonly fetch: (task: Task) => Promise<readonly ActionValue[]>;
  /** The field whose text represents a value in the list, such as "displayName". */
  readonly label: string;
  /** Finds the values that the page has already passed with the action. */
  readonly findPresets?: (
    entries: readonly ActionValue[],
    preset: DispatchedAction,
  ) => readonly (ActionValue | undefined)[];
  readonly submit: (task: Task, chosen: readonly ActionValue[]) => Promise<void>;
}

/** An action without values. If it creates a widget, `perform` returns the widget's id. */
interface PlainKind {
  readonly perform: (task: Task) => Promise<WidgetId | undefined>;
}

/** What each action does, by its `key`. */
export const actionKinds: Readonly<Record<string, ChoiceKind | PlainKind>> = {
  ADD_MEASURE: {
    fetch: service.fetchMeasures,
    label: "name",
    findPresets: (entries, { measures = [] }) =>
      measures.map((name) => entries.find((entry) => entry.name === name)),
    submit: service.addMeasures,
  },
  CHANGE_ANALYSIS: {
    fetch: service.fetchWidgetTypes,
    label: "displayName",
    findPresets: (entries, { widgetType }) => [
      entries.find((entry) => equalsIgnoringCase(entry.widgetType, widgetType)),
    ],
    submit: service.changeWidgetType,
  },
  SET_GROUP_BYS: {
    fetch: service.fetchGroupBys,
    label: "description",
    findPresets: (entries, { groupBys = [] }) =>
      groupBys.map(({ keyName, dimName }) =>
        entries.find(
          (entry) => entry.keyName === keyName && (entry.dimName ?? undefined) === dimName,
        ),
      ),
    submit: service.changeGroupBys,
  },
  CHANGE_CUBE: {
    fetch: service.fetchCubes,
    label: "description",
    findPresets: (entries, { cube }) => [
      cube ? entries.find(({ name }) => name === cube) : undefined,
    ],
    submit: service.changeCube,
  },
  OPEN_DASHBOARD: {
    fetch: service.fetchDashboards,
    label: "displayPath",
    submit: service.openDashboard,
  },
  CREATE_FILTER: {
    fetch: service.fetchGroupBys,
    label: "description",
    submit: (task, [keyDimension]) => service.createOrUpdateFilter(task, keyDimension),
  },
  SET_FILTER_MEMBERS: {
    fetch: service.fetchFilterMembers,
    label: "name",
    submit: (task, members) =>
      service.createOrUpdateFilter(task, task.selectedKeyDimCreated, members),
  },
  FOCUS_WIDGET: {
    fetch: async ({ page }) => toObjects(page.availableWidgets),
    label: "title",
    // Some pages only list the titles of their widgets. They get the listed object instead of an id.
    submit: ({ hostApi }, [widget]) =>
      service.focusWidget(hostApi, (widget?.id ?? widget) as WidgetId),
  },
  CLEAR_WORKSPACE: { perform: service.clearWorkspace },
  CREATE_WIDGET: { perform: service.createWidget },
  BUILD_WIDGET: { perform: service.createWidget },
  UPDATE_PROPERTY: { perform: service.updateWidgetProperty },
};

function equalsIgnoringCase(one: unknown, other: string | undefined): boolean {
  return other !== undefined && String(one).toLowerCase() === other.toLowerCase();
}
