import {
  anyOf,
  boolean,
  type KnownRequests,
  oneOf,
  optional,
  orNull,
  record,
  text,
} from "../shapes.ts";
import { change, dashboard, layout, namedDashboard, opening } from "./forms.ts";
import { id } from "./values.ts";

export const dashboards: KnownRequests = {
  "POST dashboard/save": {
    "under a name": {
      ...dashboard,
      id,
      sid: id,
      saveParams: record({
        name: text,
        categoryId: optional(orNull(id)),
        oldCategoryId: optional(orNull(id)),
        isOverwrite: boolean,
        type: optional(orNull(text)),
        isSaveAs: oneOf(true),
        parentName: optional(orNull(text)),
        isParentRoot: optional(orNull(boolean)),
        carryOverKMANData: boolean,
      }),
    },
  },
  "POST dashboard/saveMobileLayout": {
    layout: { ...namedDashboard, layout, value: oneOf(true) },
  },
  "POST dashboard/share": {
    "as it is": { ...change, layout },
  },
  "POST dashboard/open": {
    "dashboard, or preview of its layout": { ...opening, widgetId: optional(oneOf(null, "")) },
  },
  "POST dashboard/spawn": {
    "widget to explore, or a new dashboard": {
      ...opening,
      id,
      widgetId: optional(anyOf(orNull(id), oneOf(""))),
    },
  },
};
