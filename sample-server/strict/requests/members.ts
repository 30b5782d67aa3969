import {
  anything,
  boolean,
  integer,
  just,
  listOf,
  mapOf,
  number,
  optional,
  orNull,
  type Questions,
  record,
  someOf,
  text,
  textLike,
} from "../shapes.ts";
import { form, namedDashboard } from "./forms.ts";
import { id, level, selectedMember, selections, textSearch } from "./values.ts";

const placeSelections = record({ ...selections, dimension: mapOf(listOf(selectedMember)) });

const corner = record({ degLat: number, degLon: number });

const memberSearch = record({
  searchText: text,
  descFieldId: just(0, 1),
  isBeginsWith: boolean,
  isCaseSensitive: boolean,
});

const askedFilter = record({
  widgetId: orNull(id),
  group: optional(textLike(/./)),
  type: optional(textLike(/./)),
  keyId: optional(integer),
  dimId: optional(integer),
  collection: optional(anything),
  isVisibleToAdvancedViewers: optional(orNull(boolean)),
  benchmarkingOptions: optional(anything),
});

const memberPage = record({
  filterWidgetId: optional(orNull(id)),
  widgetId: optional(orNull(id)),
  filteredRequested: boolean,
  searchParams: orNull(memberSearch),
  filterItem: orNull(askedFilter),
  filterGroupBy: just(true),
  returnAllSelected: boolean,
  startIndex: integer,
  useSelectedBys: boolean,
});

export const members: Questions = {
  "POST dashboard/getKeyDimMembers": {
    "members of a filter": { ...namedDashboard, filterRetrievalParams: memberPage },
  },
  "POST dashboard/listFilterMembers": {
    "members of a filter, without collections": {
      ...namedDashboard,
      filterId: integer,
      hideMask: just(true),
      pageSize: integer,
    },
    "search in them, without collections": {
      ...namedDashboard,
      filterId: integer,
      hideMask: just(true),
      pageSize: integer,
      ...textSearch,
    },
    "members of a place filter": {
      ...namedDashboard,
      useDefaultDashboard: just(true),
      filterKeyDimension: level,
      hideMask: just(true),
      pageSize: just(1000),
      filterSelections: placeSelections,
    },
    "search in them": {
      ...namedDashboard,
      useDefaultDashboard: just(true),
      filterKeyDimension: level,
      hideMask: just(true),
      pageSize: just(1000),
      filterSelections: placeSelections,
      ...textSearch,
    },
  },
  "POST location/getLocations": {
    places: {
      ...form,
      action: text,
      searchOptions: record(
        {
          longitude: number,
          latitude: number,
          distance: number,
          boundingBox: optional(someOf(corner)),
          searchText: optional(orNull(text)),
          isBeginsWith: optional(boolean),
          isCaseSensitive: optional(boolean),
          isHostCodeSearch: optional(boolean),
        },
        { searchText: "isHostCodeSearch" },
      ),
      includeFilters: boolean,
      selections: record({ dimension: mapOf(listOf(text)) }),
      lazyLoadFilters: just(true),
      hideMask: just(true),
    },
  },
};
