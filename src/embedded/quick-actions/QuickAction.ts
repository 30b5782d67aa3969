import type { JsonObject } from "../../shared/core/json.ts";
import {
  readBoolean,
  readList,
  readLooseObject,
  readObject,
  readText,
} from "../../shared/core/readers.ts";
import type { WidgetId } from "../host/HostApi.ts";

/** An action in the open dashboard, as the server describes it. */
export interface QuickAction {
  /** The kind of action, such as "ADD_MEASURE". */
  readonly key: string;
  /** Distinguishes actions of the same kind. Its meaning depends on the kind. */
  readonly subKey?: string;
  readonly label?: string;
  readonly group?: string;
  /** Whether the action changes the selected widget. */
  readonly isWidgetAction?: boolean;
  /** Whether the user must choose values before the action runs. */
  readonly isParameterized?: boolean;
  readonly isMultiSelect?: boolean;
  /**
   * `apiFetch` is the address that returns the values, and `apiSubmit` gets those that the user has selected.
   */
  readonly apiFetch?: string;
  readonly apiSubmit?: string;
  /** The keys of the actions that must run after this one. */
  readonly actionStack?: readonly string[];
  readonly [field: string]: unknown;
}

export const readQuickActions = readList<QuickAction>((data) => {
  const action = readKnownFields(data);
  return action?.key ? action : undefined;
});

const readKnownFields = readLooseObject<QuickAction>({
  key: readText,
  subKey: readText,
  label: readText,
  group: readText,
  isWidgetAction: readBoolean,
  isParameterized: readBoolean,
  isMultiSelect: readBoolean,
  apiFetch: readText,
  apiSubmit: readText,
  actionStack: readList(readText),
});

/** An action that the page starts, with the values that the user would otherwise choose. */
export interface DispatchedAction {
  readonly key: string;
  readonly subKey?: string;
  /** A name for the new widget. Later actions with the same name change this widget. */
  readonly profile?: string;
  readonly cube?: string;
  readonly groupBys?: readonly GroupBy[];
  readonly measures?: readonly string[];
  readonly widgetType?: string;
}

interface GroupBy {
  readonly keyName: string;
  readonly dimName?: string;
}

export const readDispatchedAction = readObject<DispatchedAction>(
  {
    key: readText,
    subKey: readText,
    profile: readText,
    cube: readText,
    groupBys: readList(readObject<GroupBy>({ keyName: readText, dimName: readText }, "keyName")),
    measures: readList(readText),
    widgetType: readText,
  },
  "key",
);

/** The widgets that quick actions have created, by their `profile`. */
export type ProfileMap = Record<string, WidgetId>;

/** The open dashboard and its widgets. */
export interface QuickActionPage {
  readonly dashboardSessionId: string;
  readonly clientMode?: unknown;
  /** Negative if no widget is selected. */
  readonly widgetId: WidgetId;
  readonly selectedWidget?: { readonly widgetType: string } | undefined;
  readonly availableWidgets: readonly { readonly id?: WidgetId; readonly title: string }[];
  /** The configurations for new widgets. Each has a `widgetType`. */
  readonly widgetConfigs: readonly JsonObject[];
  /** New widgets are added to this object. */
  readonly profileMap: ProfileMap;
}
