import {
  anything,
  boolean,
  integer,
  type KnownRequests,
  listOf,
  mapOf,
  nonEmptyListOf,
  number,
  oneOf,
  optional,
  orNull,
  record,
  text as searchText,
  textMatching,
} from "../shapes.ts";
import { form, namedDashboard } from "./forms.ts";
import { id, level, selectedMember, selections, textSearch } from "./values.ts";

const placeSelections = record({ ...selections, dimension: mapOf(listOf(selectedMember)) });

const corner = record({ degLat: number, degLon: number });

const memberSearch = record({
  searchText,
  descFieldId: oneOf(0, 1),
  isBeginsWith: boolean,
  isCaseSensitive: boolean,
});

const askedFilter = record({
  widgetId: orNull(id),
  group: optional(textMatching(/./)),
  type: optional(textMatching(/./)),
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
  filterGroupBy: oneOf(true),
  returnAllSelected: boolean,
  startIndex: integer,
  useSelectedBys: boolean,
});

export const members: KnownRequests = {
  "POST dashboard/getKeyDimMembers": {
    "members of a filter": { ...namedDashboard, filterRetrievalParams: memberPage },
  },
  "POST dashboard/listFilterMembers": {
    "members of a filter, without collections": {
      ...namedDashboard,
      filterId: integer,
      hideMask: oneOf(true),
      pageSize: integer,
    },
    "search in them, without collections": {
      ...namedDashboard,
      filterId: integer,
      hideMask: oneOf(true),
      pageSize: integer,
      ...textSearch,
    },
    "members of a place filter": {
      ...namedDashboard,
      useDefaultDashboard: oneOf(true),
      filterKeyDimension: level,
      hideMask: oneOf(true),
      pageSize: oneOf(1000),
      filterSelections: placeSelections,
    },
    "search in them": {
      ...namedDashboard,
      useDefaultDashboard: oneOf(true),
      filterKeyDimension: level,
      hideMask: oneOf(true),
      pageSize: oneOf(1000),
      filterSelections: placeSelections,
      ...textSearch,
    },
  },
  "POST location/getLocations": {
    places: {
      ...form,
      action: searchText,
      searchOptions: record(
        {
          longitude: number,
          latitude: number,
          distance: number,
          boundingBox: optional(nonEmptyListOf(corner)),
          searchText: optional(orNull(searchText)),
          isBeginsWith: optional(boolean),
          isCaseSensitive: optional(boolean),
          isHostCodeSearch: optional(boolean),
        },
        { searchText: "isHostCodeSearch" },
      ),
      includeFilters: boolean,
      selections: record({ dimension: mapOf(listOf(searchText)) }),
      lazyLoadFilters: oneOf(true),
      hideMask: oneOf(true),
    },
  },
};
