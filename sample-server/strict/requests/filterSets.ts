import {
  anyOf,
  boolean,
  type KnownRequests,
  mapOf,
  oneOf,
  optional,
  orNull,
  record,
  text,
} from "../shapes.ts";
import { form, session } from "./forms.ts";
import { id, scalar, setSelections } from "./values.ts";

export const filterSets: KnownRequests = {
  "POST home/globalFilters": {
    "filters locked for all dashboards": { ...form, requestGlobalFilter: oneOf(true) },
  },
  "POST filter/save": {
    "filter set": {
      ...session,
      filterSetName: text,
      filterSetId: id,
      filterSetSelections: setSelections,
      excludeMap: mapOf(boolean),
      date: optional(text),
      equiv: optional(text),
      dashboardId: optional(id),
    },
    "filter set, servers without keys for filters": {
      ...session,
      filterSetName: text,
      filterSetId: id,
      selections: record({
        dimension: optional(setSelections),
        date: optional(scalar),
        equiv: optional(scalar),
      }),
      excludeMap: optional(mapOf(boolean)),
      date: optional(text),
      equiv: optional(text),
      dashboardId: optional(id),
      isGlobal: optional(boolean),
    },
    "filters locked for all dashboards": {
      ...session,
      filterSetName: oneOf(""),
      filterSetId: oneOf(-1),
      filterSetSelections: setSelections,
      excludeMap: optional(mapOf(boolean)),
      date: optional(text),
      equiv: optional(text),
      isGlobal: boolean,
    },
  },
  "POST filter/load": {
    "filter set": {
      ...session,
      filterSetName: text,
      filterSetId: optional(id),
      dashboardId: optional(anyOf(orNull(id), oneOf(""))),
    },
  },
  "POST filter/rename": {
    "filter set": {
      ...session,
      filterSetName: text,
      newFilterSetName: text,
      filterSetId: optional(id),
      dashboardId: optional(id),
      isReplace: optional(oneOf(true)),
    },
  },
  "POST filter/delete": {
    "filter set": {
      ...session,
      deletedFilterSetName: text,
      deletedFilterSetId: optional(id),
      dashboardId: optional(id),
    },
  },
};
