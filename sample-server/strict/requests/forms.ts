import {
  anything,
  boolean,
  encodedTwice,
  integer,
  lazyShape,
  listOf,
  nonEmptyListOf,
  oneOf,
  optional,
  orNull,
  record,
  type Shape,
  text,
} from "../shapes.ts";
import { id, selections } from "./values.ts";
import { widget } from "./widgets.ts";

export const form = { resource: text, hideMask: optional(boolean) };

export const session = { ...form, id, sid: optional(id) };

const layoutNode: Shape = record({
  orientation: optional(oneOf("horizontal", "vertical")),
  contains: optional(listOf(lazyShape(() => layoutNode))),
  widgetIds: optional(listOf(integer)),
  "*": anything,
});

export const layout = record({
  layoutType: oneOf(
    "dl",
    "l1",
    "l2x1",
    "l2x1v",
    "l2x1h",
    "l2x2",
    "l3x2a",
    "l3x2b",
    "l3x3",
    "l3x1",
    "l3x2",
    "l4x1",
    "l3x1v",
    "l4x1v",
  ),
  layoutStructure: optional(layoutNode),
  "*": anything,
});

const context = {
  ...form,
  action: text,
  id: optional(id),
  sid: optional(id),
  widgetIds: optional(nonEmptyListOf(id)),
  layout: optional(layout),
  requestSingleLayout: boolean,
  lazyLoadFilters: boolean,
  skipFlags: nonEmptyListOf(text),
  useKeyDim: boolean,
  lazyLoadWidgets: oneOf(true),
  widgets: encodedTwice(listOf(widget)),
  locationSelections: listOf(anything),
};

export const dashboard = {
  ...context,
  filterSelections: optional(record(selections)),
  workspaceFilters: optional(orNull(record(selections))),
};

export const namedDashboard = {
  ...dashboard,
  dashboard: optional(text),
  categoryId: optional(id),
  type: optional(text),
  sharedDashboardFile: optional(text),
  dashboardFile: optional(text),
  filteredSelections: optional(anything),
  useEncodedHostCodes: optional(boolean),
  filterValues: optional(anything),
  filters: optional(anything),
  showWidget: optional(id),
  isWidgetMaximized: optional(boolean),
  widgetMode: optional(text),
  preview: optional(boolean),
  path: optional(text),
  widgetAlert: optional(anything),
};

export const widgetState = record({
  id,
  isActive: optional(boolean),
  isContentExpanded: optional(boolean),
  isMaximized: optional(boolean),
  mode: optional(text),
});

export const opening = {
  ...namedDashboard,
  useGlobalFilterSet: boolean,
  widgetStates: optional(listOf(widgetState)),
};

export const change = { ...namedDashboard, sid: id, widgetStates: listOf(widgetState) };
