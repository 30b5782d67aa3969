import {
  anyOf,
  boolean,
  integer,
  listOf,
  mapOf,
  nonEmptyListOf,
  oneOf,
  optional,
  orNull,
  record,
  text,
  textMatching,
} from "../shapes.ts";
import { anyRecord, id, keyDimension, member, scalar, selections } from "./values.ts";

export const moment = textMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);

const anyDrill = {
  keyId: optional(orNull(integer)),
  dimId: optional(orNull(integer)),
  keyDim: optional(keyDimension),
  memberDescription: optional(text),
  isCrossBy: optional(boolean),
  index: optional(integer),
};

const plainDrill = record({ ...anyDrill, hostCode: text });

const encodedDrill = record({ ...anyDrill, encodedHostCode: text });

const drillAction = anyOf(plainDrill, encodedDrill);

const pathLevel = record({
  keyDim: keyDimension,
  hostCodes: listOf(text),
  memberDescription: optional(text),
  members: optional(listOf(member)),
});

const focusLevel = anyOf(pathLevel, drillAction);

const anyMeasure = {
  isHidden: orNull(boolean),
  exceptionType: orNull(text),
  groupId: orNull(id),
  seriesId: orNull(id),
  cubeId: orNull(id),
  isTemporal: orNull(boolean),
  isRemoved: optional(orNull(boolean)),
  isAdded: optional(oneOf(true)),
};

const figure = record({ ...anyMeasure, type: oneOf("measure"), measureId: orNull(id) });

const description = record({
  ...anyMeasure,
  type: oneOf("description"),
  keyId: orNull(id),
  keyDescId: orNull(id),
  keyDescriptionIndex: orNull(id),
});

const dimension = record({
  ...anyMeasure,
  type: oneOf("dimension"),
  keyId: orNull(id),
  dimId: orNull(id),
});

const group = record({ ...anyMeasure, type: oneOf("group"), customFieldName: orNull(text) });

const customField = record({
  ...anyMeasure,
  type: oneOf("customField"),
  customId: orNull(id),
  customFieldId: orNull(id),
});

const otherMeasure = record({ ...anyMeasure, type: oneOf("lineItemInvoiceNumber", "exception") });

export const measure = anyOf(figure, description, dimension, group, customField, otherMeasure);

export const groupBy = record({
  keyId: orNull(integer),
  dimId: optional(orNull(integer)),
  index: optional(orNull(integer)),
  drillOrder: optional(orNull(integer)),
  newOrder: optional(orNull(integer)),
  isExpanded: optional(orNull(boolean)),
  collectionId: optional(text),
});

const step = record(
  {
    applyDownlevelTime: optional(moment),
    widgetMode: optional(text),
    isUplevel: optional(oneOf(true)),
    keyId: optional(orNull(integer)),
    dimensionId: optional(orNull(integer)),
    keyName: optional(text),
    dimensionName: optional(text),
    keyDimension: optional(keyDimension),
    hostCode: optional(text),
    hostCodes: optional(listOf(text)),
    members: optional(listOf(member)),
    memberDescription: optional(text),
    isFocusCollectionDownlevel: optional(oneOf(true)),
    drillActions: optional(listOf(drillAction)),
    path: optional(listOf(pathLevel)),
    focusPath: optional(listOf(focusLevel)),
    isViewBy: optional(boolean),
    refreshSecondBy: optional(boolean),
    isMemberSearch: optional(oneOf(true)),
    isCrossBy: optional(oneOf(true)),
    action: optional(oneOf("applyselections", "removefilteritem", "upleveltofilteritem")),
    filterItem: optional(anyRecord),
    widgetFilters: optional(record(selections)),
    dateSetupId: optional(orNull(id)),
    widgetProperties: optional(textMatching(/^\{"showChartType":("[^"]*"|-?\d+|null)\}$/)),
    measures: optional(listOf(measure)),
    groupBys: optional(listOf(groupBy)),
    cubeId: optional(id),
    dateSetup: optional(listOf(anyRecord)),
    dateSetupIndex: optional(integer),
    applyButtonDate: optional(boolean),
    applyButtonFilters: optional(boolean),
    appliedFiltersMap: optional(mapOf(oneOf(true))),
    isClearAll: optional(boolean),
  },
  {
    isMemberSearch: "isViewBy",
    isCrossBy: "isViewBy",
    action: "filterItem",
    filterItem: "action",
    widgetFilters: "dateSetupId",
    dateSetup: "measures",
  },
);

const pathMember = anyOf(text, member);

const memberPath = anyOf(text, listOf(pathMember));

const rowStateAction = record({ action: oneOf("expand", "collapse"), paths: listOf(memberPath) });

const sort = record({ item1: oneOf("ASCENDING", "DESCENDING"), item2: id, item3: optional(text) });

const visibleMeasure = record({ id, isVisible: boolean });

const dates = record({ item1: optional(scalar), item2: optional(scalar) });

const hostCode = record({ hostCode: text });

const comparedMember = anyOf(text, hostCode);

const comparedDates = record({ startDate: scalar, endDate: scalar, id });

export const widget = record({
  id,
  downLevels: optional(listOf(step)),
  expandedHostCodes: optional(listOf(memberPath)),
  expandedMembers: optional(listOf(memberPath)),
  rowStateActions: optional(mapOf(listOf(rowStateAction))),
  gridPageSize: optional(integer),
  sort: optional(sort),
  mode: optional(text),
  customVisualizationOptions: optional(anyRecord),
  viewerMeasures: optional(listOf(visibleMeasure)),
  dateSetups: optional(listOf(anyRecord)),
  appliedEquiv: optional(scalar),
  thisDateRange: optional(dates),
  lastDateRange: optional(dates),
  selectedMembersForDateRange: optional(orNull(listOf(comparedMember))),
  selectedDateRanges: optional(orNull(listOf(comparedDates))),
  searchedMembersByKeyDimension: optional(mapOf(nonEmptyListOf(text))),
  goToHostcode: optional(text),
  goToKeyDimension: optional(keyDimension),
  clearSavedDownlevels: optional(oneOf(true)),
  clearSavedFilterSelections: optional(oneOf(true)),
});
