import { decodeHostCode, encodeHostCode } from "../widgets/drills/hostCodes.ts";
import { type Fields, parseJson, toFields, toList } from "../widgets/json.ts";
import { fixedAnswers, numbersSentAsText, omittedIfEmpty, optionalFields } from "./answerFormat.ts";
import { toMinimalChart } from "./toMinimalChart.ts";

const KEY_SUFFIX = "filter";

/** A pasted image. Its data URL is as long as that of a photo from a phone. */
const PASTED_IMAGE = `<img alt="" width="8" height="8" src="data:image/svg+xml;base64,${btoa(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path d="M0 0h1v1H0z"/>${" ".repeat(100_000)}</svg>`,
)}">`;

/** Functions that change the format of objects, by the name of the field that contains the object. */
const formatChanges: Readonly<Record<string, (record: Fields) => Fields>> = {
  widgets: (widget) => toMinimalChart(addPastedImage(leaveOutMode(leaveOutDirtyFlags(widget)))),
  filterList: (filter) => shortenMemberList(encodeFilterMembers(filter)),
  dates: leaveOutYear,
  filters: (filter) => shortenMemberList(allowFilterRemoval(filter)),
  breadcrumbFilters: encodeFilterMembers,
  records: leaveOutRowDefaults,
  columns: addGroupDataIndexes,
  swapGrid: reverseRows,
  rangeGrid: reverseRows,
  availableMembers: alternateCodeFields,
  selectedMembers: alternateCodeFields,
  "authentication/login": leaveOutCategories,
  singleSignOnParams: decodeSignInAddress,
  toolkitSectionConfigs: moveGridSettings,
  "home/globalFilters": replaceInfosByNames,
  "collections/addCollection": leaveOutFolder,
  "dashboard/open": putFiltersAmongWidgets,
  // If the client has not requested the filters, the list is empty.
  "location/getLocations": (found) => ({ filters: [], ...found }),
  "dashboard/tree": leaveOutSuccess,
};

/** Reduces an answer to what clients can rely on. */
export function toMinimalAnswer(operation: string, answer: unknown): unknown {
  if (answer instanceof Response) return answer;
  const { success, errorMessage } = toFields(answer);
  const body = success === false || errorMessage ? undefined : fixedAnswers[operation];
  if (body === "") return new Response(null, { status: 204 });
  return typeof body === "string"
    ? new Response(body)
    : (body ?? toMinimalValue(toJson(answer), operation, 0));
}

/** Converts dates to text, and removes undefined fields. */
function toJson(value: unknown): unknown {
  return parseJson(JSON.stringify(value));
}

/** `path` is the name of a field and of the one around it, such as `chart.series`. */
function toMinimalValue(value: unknown, path: string, position: number): unknown {
  if (Array.isArray(value)) return value.map((each, index) => toMinimalValue(each, path, index));
  if (typeof value !== "object" || value === null) return value;
  const field = path.slice(path.lastIndexOf(".") + 1);
  const record = formatChanges[field]?.(toFields(value)) ?? toFields(value);
  const number = typeof record.id === "number" ? record.id : position;
  // Empty fields are null in one object and missing in the next, because servers send both.
  const hasNulls = number % 2 === 0;
  const written = Object.entries(record).flatMap(([name, content]): [string, unknown][] => {
    const part = toMinimalValue(
      content,
      field === "headerMap" ? "header" : `${field}.${name}`,
      number,
    );
    if (omittedIfEmpty.has(name) && isEmpty(part)) return hasNulls ? [[name, null]] : [];
    return [[extendKey(name), changeValueFormat(part, name, field)]];
  });
  const missing = hasNulls
    ? [...(optionalFields.get(path) ?? optionalFields.get(field) ?? [])]
    : [];
  return Object.fromEntries([...missing.map((name) => [name, null]), ...written]);
}

function isEmpty(value: unknown): boolean {
  return !value || (typeof value === "object" && Object.keys(value).length === 0);
}

function changeValueFormat(value: unknown, name: string, field: string): unknown {
  if (name === "identifier" && typeof value === "string") return extendKey(value);
  if (name === "linkedSourceWidgets") return toList(value).map((id) => ({ id }));
  return typeof value === "number" && numbersSentAsText.has(`${field}.${name}`)
    ? String(value)
    : value;
}

/** Changes a key such as "1 -1" to "1 -1 filter". Clients may only rely on the two ids at its start. */
function extendKey(key: string): string {
  return /^\d+ -?\d+$/.test(key) ? `${key} ${KEY_SUFFIX}` : key;
}

/** Clients send back the keys of `extendKey`, and ids that they got as text. This restores both. */
export function restoreKeys(text: string): string {
  return text
    .replaceAll(new RegExp(`"(\\d+ -?\\d+) ${KEY_SUFFIX}"`, "g"), '"$1"')
    .replaceAll(/"(keyId|dimId|dimensionId)":"(-?\d+)"/g, '"$1":$2');
}

/** Without the categories, clients only learn that a change is not allowed when the user tries it. */
function leaveOutCategories({ categories: _, ...answer }: Fields): Fields {
  return answer;
}

/** Servers may send the address of the sign-in page without encoding it. */
function decodeSignInAddress({
  orvaneAuthenticationServiceUrl: address,
  ...params
}: Fields): Fields {
  return { ...params, orvaneAuthenticationServiceUrl: decodeURIComponent(String(address)) };
}

/** Moves the settings for grids to a section of their own. */
function moveGridSettings({ exploreAdvanced, ...sections }: Fields): Fields {
  const { gridSettings, ...advanced } = toFields(exploreAdvanced);
  return { ...sections, exploreAdvanced: advanced, gridSettings };
}

/** Leaves out the position of a new collection, because clients get it with the tree of collections. */
function leaveOutFolder({ identifier: _, folderId: __, ...collection }: Fields): Fields {
  return collection;
}

/** Leaves out `success`, except for a new folder or a failure. */
function leaveOutSuccess({ success, ...answer }: Fields): Fields {
  return success === false || answer.updatedNode ? { success, ...answer } : answer;
}

/** When a dashboard opens, servers may list its filters among the widgets. */
function putFiltersAmongWidgets({ filters, ...dashboard }: Fields): Fields {
  if (!filters) return dashboard;
  return { ...dashboard, widgets: [...toList(dashboard.widgets), ...toList(filters)] };
}

/** Servers may not say whether the chart or the grid of a widget is outdated. */
function leaveOutDirtyFlags({ chartDirty: _, gridDirty: __, ...widget }: Fields): Fields {
  return widget;
}

/** Servers may leave out the mode of a map, unless it is shown as a grid. */
function leaveOutMode({ properties, ...widget }: Fields): Fields {
  const { mode, ...others } = toFields(properties);
  const isMap = widget.type === "geoWidget" && mode !== "grid";
  return { ...widget, properties: isMap ? others : properties };
}

/** Adds an image as a data URL. Designers paste such images into texts instead of uploading them. */
function addPastedImage({ properties, type, ...widget }: Fields): Fields {
  const { content, ...others } = toFields(properties);
  if (type !== "content" || typeof content !== "string") return { properties, type, ...widget };
  return { ...widget, type, properties: { ...others, content: content + PASTED_IMAGE } };
}

function encodeFilterMembers({ members, ...filter }: Fields): Fields {
  const chosen = toList(members).map(toFields);
  if (chosen.length === 0) return filter;
  if (filter.type !== "filterWidget") return { ...filter, members };
  return { ...filter, members: chosen.map(encodeMember) };
}

/** In a widget, users can also remove filters of the whole dashboard. */
function allowFilterRemoval(filter: Fields): Fields {
  const written = encodeFilterMembers(filter);
  if (filter.group !== "workspace") return written;
  return { ...written, permissions: { ...toFields(filter.permissions), remove: true } };
}

const MAX_FULL_LENGTH = 15;
const SHORTENED_LENGTH = 10;

/** Lists only the first members of a long choice. */
function shortenMemberList(filter: Fields): Fields {
  const members = toList(filter.members);
  return members.length > MAX_FULL_LENGTH
    ? { ...filter, members: members.slice(0, SHORTENED_LENGTH) }
    : filter;
}

/** Whether a client has sent back exactly the members that `shortenMemberList` has left. */
export function isShortenedList(
  members: readonly unknown[],
  allMembers: readonly unknown[],
): boolean {
  const codes = new Set(allMembers.map(getMemberCode));
  const isPart = members.every((member) => codes.has(getMemberCode(member)));
  return isPart && members.length === SHORTENED_LENGTH && allMembers.length > MAX_FULL_LENGTH;
}

/** If the server has selected the members itself, such as those in an area of a map, they are only codes. */
function getMemberCode(member: unknown): unknown {
  return typeof member === "string" ? member : toFields(member).value;
}

/** Removes the year from the name of a period, because the year has its own field. */
function leaveOutYear({ dateString, ...period }: Fields): Fields {
  return { ...period, dateString: String(dateString).replace(/ \d{4}$/, "") };
}

function encodeMember({ value, ...member }: Fields): Fields {
  const code = String(value);
  return { ...member, value: decodeHostCode(code) === undefined ? encodeHostCode(code) : code };
}

/** Gives groups of columns a `dataIndex`, too, although no figures belong to it. */
function addGroupDataIndexes({ headerMap, ...columns }: Fields): Fields {
  if (!headerMap) return columns;
  const headers = Object.entries(toFields(headerMap)).map(([dataIndex, header]) => [
    dataIndex,
    { dataIndex, ...toFields(header) },
  ]);
  return { ...columns, headerMap: Object.fromEntries(headers) };
}

/**
 * Reverses the rows. If rows have headers, each row contains the id of its header, so servers may send them
 * in any order.
 */
function reverseRows(grid: Fields): Fields {
  if (toFields(grid.rows).renderHeaders !== true) return grid;
  return { ...grid, records: toList(grid.records).toReversed() };
}

/** Leaves out the level of rows on the first level, and ids that are the same as the host code. */
function leaveOutRowDefaults({ groupBy, rowId, ...row }: Fields): Fields {
  return {
    ...row,
    ...(groupBy !== 1 && { groupBy }),
    ...(rowId !== row.hostcode && { rowId }),
  };
}

/** Puts the code of each member into only one of two fields, because servers use either. */
function alternateCodeFields({ records, ...page }: Fields): Fields {
  const members = toList(records).map(toFields);
  const write = ({ name, hostcode, value }: Fields, index: number) =>
    index % 2 === 0 ? { name, hostcode } : { name, value: value ?? hostcode };
  return { ...page, records: members.map(write) };
}

/** Sends only the names of the dimensions, unless one of the filters is a collection. */
function replaceInfosByNames({ keyDimIdToGlobalFilterInfoMap: infos, ...others }: Fields): Fields {
  const infosByKey = Object.entries(toFields(infos)).map(
    ([key, info]) => [key, toFields(info)] as const,
  );
  if (infosByKey.some(([, info]) => info.collectionDisplayText)) {
    return { ...others, keyDimIdToGlobalFilterInfoMap: infos };
  }
  const names = infosByKey.map(([key, { keyDimName }]) => [key, keyDimName]);
  return { ...others, keyDimIdToNameMap: Object.fromEntries(names) };
}
