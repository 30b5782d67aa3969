import {
  anyOf,
  boolean,
  just,
  mapOf,
  optional,
  orNull,
  type Questions,
  record,
  text,
} from "../shapes.ts";
import { form, session } from "./forms.ts";
import { id, scalar, setSelections } from "./values.ts";

export const filterSets: Questions = {
  "POST home/globalFilters": {
    "filters locked for all dashboards": { ...form, requestGlobalFilter: just(true) },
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
      filterSetName: just(""),
      filterSetId: just(-1),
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
      dashboardId: optional(anyOf(orNull(id), just(""))),
    },
  },
  "POST filter/rename": {
    "filter set": {
      ...session,
      filterSetName: text,
      newFilterSetName: text,
      filterSetId: optional(id),
      dashboardId: optional(id),
      isReplace: optional(just(true)),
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
