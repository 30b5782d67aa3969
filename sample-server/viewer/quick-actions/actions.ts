import { ADD_WIDGET_CONFIGS } from "../../widgets/dialogs/analysisTypes.ts";

const BASE = "/api/quickactions";
const WIDGET = { group: "Widget", isWidgetAction: true };
const FILTERS = { group: "Filters", isWidgetAction: false };
const DASHBOARD = { group: "Dashboard", isWidgetAction: false };
/** These can only follow another action. */
const HIDDEN = { group: "hidden", isWidgetAction: false };

const withChoice = (name: string) => ({
  isParameterized: true,
  apiFetch: `${BASE}/${name}/list`,
  apiSubmit: `${BASE}/${name}`,
});
const withChoices = (name: string) => ({ ...withChoice(name), isMultiSelect: true });

const creatable = ADD_WIDGET_CONFIGS.filter(({ analysisToolkit }) => analysisToolkit);

/** All actions that users can find by typing a few words. */
export const QUICK_ACTIONS = [
  { ...WIDGET, key: "ADD_MEASURE", label: "Add Measures", ...withChoices("measures") },
  { ...WIDGET, key: "CHANGE_ANALYSIS", label: "Change Analysis", isParameterized: true },
  { ...WIDGET, key: "CHANGE_CUBE", label: "Change Cube", ...withChoice("cube") },
  { ...WIDGET, key: "SET_GROUP_BYS", label: "Set Groups", ...withChoices("groups") },
  showLabels("Show Values on Chart", true),
  showLabels("Hide Values on Chart", false),
  {
    ...FILTERS,
    key: "CREATE_FILTER",
    label: "Create Filter",
    ...withChoice("filter"),
    actionStack: ["SET_FILTER_MEMBERS"],
  },
  {
    ...HIDDEN,
    key: "SET_FILTER_MEMBERS",
    label: "Members",
    ...withChoices("filter"),
    apiFetch: `${BASE}/members/list`,
  },
  { ...DASHBOARD, key: "OPEN_DASHBOARD", label: "Open Dashboard", ...withChoice("dashboard") },
  { ...DASHBOARD, key: "FOCUS_WIDGET", label: "Go to Widget", isParameterized: true },
  { ...DASHBOARD, key: "CLEAR_WORKSPACE", label: "Clear Workspace" },
  ...creatable.map(({ widgetType, displayName }) => ({
    key: "CREATE_WIDGET",
    subKey: widgetType,
    label: displayName,
    group: "Create Widget",
    isWidgetAction: false,
    apiSubmit: `${BASE}/widget`,
  })),
  {
    ...DASHBOARD,
    key: "BUILD_WIDGET",
    subKey: "comparative",
    label: "Build Comparison",
    apiSubmit: `${BASE}/widget`,
    actionStack: ["ADD_MEASURE", "SET_GROUP_BYS"],
  },
];

function showLabels(label: string, value: boolean) {
  const property = "enableChartDataLabels";
  return { ...WIDGET, key: "UPDATE_PROPERTY", subKey: "property", property, value, label };
}
