import type { JsonObject } from "../../shared/core/json.ts";
import { readFlag, readList, readObject, readText, readWithin } from "../../shared/core/readers.ts";
import type { WidgetId } from "../host/HostApi.ts";

/** Something that can be done to the open dashboard, as the server publishes it. */
export interface QuickAction {
  /** What kind of action it is. */
  readonly key: string;
  /** Tells it from others of its kind. What it means depends on that. */
  readonly subKey?: string;
  readonly label?: string;
  readonly group?: string;
  /** It works on the chosen widget. */
  readonly isWidgetAction?: boolean;
  /** The user chooses values before anything is done. */
  readonly isParameterized?: boolean;
  readonly isMultiSelect?: boolean;
  /** Where the values come from, and where they go to. */
  readonly apiFetch?: string;
  readonly apiSubmit?: string;
  /** The keys of those that follow. */
  readonly actionStack?: readonly string[];
  readonly [field: string]: unknown;
}

export const readQuickActions = readList<QuickAction>((given) => {
  const action = readKnownFields(given);
  return action?.key ? action : undefined;
});

const readKnownFields = readWithin<QuickAction>({
  key: readText,
  subKey: readText,
  label: readText,
  group: readText,
  isWidgetAction: readFlag,
  isParameterized: readFlag,
  isMultiSelect: readFlag,
  apiFetch: readText,
  apiSubmit: readText,
  actionStack: readList(readText),
});

/** An action that the page starts, with the values that its user would choose. */
export interface DispatchedAction {
  readonly key: string;
  readonly subKey?: string;
  /** The name under which a new widget is remembered, for later actions about the same one. */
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

/** By name, widgets that quick actions have made. */
export type ProfileMap = Record<string, WidgetId>;

/** What the page has open at the moment. */
export interface QuickActionPage {
  readonly dashboardSessionId: string;
  readonly clientMode?: unknown;
  /** Negative while no widget is chosen. */
  readonly widgetId: WidgetId;
  readonly selectedWidget?: { readonly widgetType: string } | undefined;
  readonly availableWidgets: readonly { readonly id?: WidgetId; readonly title: string }[];
  /** What new widgets are made from, by their `widgetType`. */
  readonly widgetConfigs: readonly JsonObject[];
  /** New ones are added to it. */
  readonly profileMap: ProfileMap;
}
