import { decodeHostCode, encodeHostCode } from "../widgets/drills/hostCodes.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";
import { fixed, optional, silent, texts } from "./answers.ts";
import { writeBareChart } from "./writeBareChart.ts";

const OWN_WORD = "filter";

/** A pasted image. Its data URL is as long as that of a photo from a phone. */
const PASTED = `<img alt="" width="8" height="8" src="data:image/svg+xml;base64,${btoa(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path d="M0 0h1v1H0z"/>${" ".repeat(100_000)}</svg>`,
)}">`;

/** Functions that change the format of objects, by the name of the field that contains the object. */
const forms: Readonly<Record<string, (record: Fields) => Fields>> = {
  widgets: (widget) => writeBareChart(pastePicture(leaveOutMode(leaveOutAge(widget)))),
  filterList: (filter) => listSome(writeFilter(filter)),
  dates: namePeriod,
  filters: (filter) => listSome(writeFilterOfWidget(filter)),
  breadcrumbFilters: writeFilter,
  records: writeRow,
  columns: nameGroups,
  swapGrid: turnRows,
  rangeGrid: turnRows,
  availableMembers: writeMembers,
  selectedMembers: writeMembers,
  "authentication/login": leaveOutCategories,
  singleSignOnParams: writePlainly,
  toolkitSectionConfigs: liftGridSettings,
  "home/globalFilters": nameFilters,
  "collections/addCollection": leaveOutPlace,
  "dashboard/open": putFiltersAmongWidgets,
  // If the client has not requested the filters, the list is empty.
  "location/getLocations": (found) => ({ filters: [], ...found }),
  "dashboard/tree": praiseNewFolder,
};

/** Reduces an answer to what clients can rely on. */
export function writeBare(operation: string, answer: unknown): unknown {
  if (answer instanceof Response) return answer;
  const { success, errorMessage } = toFields(answer);
  const body = success === false || errorMessage ? undefined : fixed[operation];
  if (body === "") return new Response(null, { status: 204 });
  return typeof body === "string"
    ? new Response(body)
    : (body ?? write(toJson(answer), operation, 0));
}

/** Converts dates to text, and removes undefined fields. */
function toJson(value: unknown): unknown {
  return parse(JSON.stringify(value));
}

/** `path` is the name of a field and of the one around it, such as `chart.series`. */
function write(value: unknown, place: string, position: number): unknown {
  if (Array.isArray(value)) return value.map((each, index) => write(each, place, index));
  if (typeof value !== "object" || value === null) return value;
  const field = place.slice(place.lastIndexOf(".") + 1);
  const record = forms[field]?.(toFields(value)) ?? toFields(value);
  const turn = typeof record.id === "number" ? record.id : position;
  // Empty fields are null in one object and missing in the next, because servers send both.
  const hasNulls = turn % 2 === 0;
  const written = Object.entries(record).flatMap(([name, inner]): [string, unknown][] => {
    const part = write(inner, field === "headerMap" ? "header" : `${field}.${name}`, turn);
    if (silent.has(name) && isEmpty(part)) return hasNulls ? [[name, null]] : [];
    return [[writeKey(name), writeValue(part, name, field)]];
  });
  const missing = hasNulls ? [...(optional.get(place) ?? optional.get(field) ?? [])] : [];
  return Object.fromEntries([...missing.map((name) => [name, null]), ...written]);
}

function isEmpty(value: unknown): boolean {
  return !value || (typeof value === "object" && Object.keys(value).length === 0);
}

function writeValue(value: unknown, name: string, field: string): unknown {
  if (name === "identifier" && typeof value === "string") return writeKey(value);
  if (name === "linkedSourceWidgets") return toList(value).map((id) => ({ id }));
  return typeof value === "number" && texts.has(`${field}.${name}`) ? String(value) : value;
}

/** Changes a key such as "1 -1" to "1 -1 filter". Clients may only rely on the two ids at its start. */
function writeKey(key: string): string {
  return /^\d+ -?\d+$/.test(key) ? `${key} ${OWN_WORD}` : key;
}

/** Clients send back the keys of `extendKey`, and ids that they got as text. This restores both. */
export function readKeys(text: string): string {
  return text
    .replaceAll(new RegExp(`"(\\d+ -?\\d+) ${OWN_WORD}"`, "g"), '"$1"')
    .replaceAll(/"(keyId|dimId|dimensionId)":"(-?\d+)"/g, '"$1":$2');
}

/** Without the categories, clients only learn that a change is not allowed when the user tries it. */
function leaveOutCategories({ categories: _, ...answer }: Fields): Fields {
  return answer;
}

/** Servers may send the address of the sign-in page without encoding it. */
function writePlainly({ orvaneAuthenticationServiceUrl: address, ...params }: Fields): Fields {
  return { ...params, orvaneAuthenticationServiceUrl: decodeURIComponent(String(address)) };
}

/** Moves the settings for grids to a section of their own. */
function liftGridSettings({ exploreAdvanced, ...sections }: Fields): Fields {
  const { gridSettings, ...advanced } = toFields(exploreAdvanced);
  return { ...sections, exploreAdvanced: advanced, gridSettings };
}

/** Leaves out the position of a new collection, because clients get it with the tree of collections. */
function leaveOutPlace({ identifier: _, folderId: __, ...collection }: Fields): Fields {
  return collection;
}

/** Leaves out `success`, except for a new folder or a failure. */
function praiseNewFolder({ success, ...answer }: Fields): Fields {
  return success === false || answer.updatedNode ? { success, ...answer } : answer;
}

/** When a dashboard opens, servers may list its filters among the widgets. */
function putFiltersAmongWidgets({ filters, ...dashboard }: Fields): Fields {
  if (!filters) return dashboard;
  return { ...dashboard, widgets: [...toList(dashboard.widgets), ...toList(filters)] };
}

/** Servers may not say whether the chart or the grid of a widget is outdated. */
function leaveOutAge({ chartDirty: _, gridDirty: __, ...widget }: Fields): Fields {
  return widget;
}

/** Servers may leave out the mode of a map, unless it is shown as a grid. */
function leaveOutMode({ properties, ...widget }: Fields): Fields {
  const { mode, ...others } = toFields(properties);
  const isMap = widget.type === "geoWidget" && mode !== "grid";
  return { ...widget, properties: isMap ? others : properties };
}

/** Adds an image as a data URL. Designers paste such images into texts instead of uploading them. */
function pastePicture({ properties, type, ...widget }: Fields): Fields {
  const { content, ...others } = toFields(properties);
  if (type !== "content" || typeof content !== "string") return { properties, type, ...widget };
  return { ...widget, type, properties: { ...others, content: content + PASTED } };
}

function writeFilter({ members, ...filter }: Fields): Fields {
  const chosen = toList(members).map(toFields);
  if (chosen.length === 0) return filter;
  if (filter.type !== "filterWidget") return { ...filter, members };
  return { ...filter, members: chosen.map(encodeMember) };
}

/** In a widget, users can also remove filters of the whole dashboard. */
function writeFilterOfWidget(filter: Fields): Fields {
  const written = writeFilter(filter);
  if (filter.group !== "workspace") return written;
  return { ...written, permissions: { ...toFields(filter.permissions), remove: true } };
}

const LONG_CHOICE = 15;
const LISTED = 10;

/** Lists only the first members of a long choice. */
function listSome(filter: Fields): Fields {
  const members = toList(filter.members);
  return members.length > LONG_CHOICE ? { ...filter, members: members.slice(0, LISTED) } : filter;
}

/** Whether a client has sent back exactly the members that `shortenMemberList` has left. */
export function isListOf(given: readonly unknown[], chosen: readonly unknown[]): boolean {
  const codes = new Set(chosen.map(readCode));
  const isPart = given.every((member) => codes.has(readCode(member)));
  return isPart && given.length === LISTED && chosen.length > LONG_CHOICE;
}

/** If the server has selected the members itself, such as those in an area of a map, they are only codes. */
function readCode(member: unknown): unknown {
  return typeof member === "string" ? member : toFields(member).value;
}

/** Removes the year from the name of a period, because the year has its own field. */
function namePeriod({ dateString, ...period }: Fields): Fields {
  return { ...period, dateString: String(dateString).replace(/ \d{4}$/, "") };
}

function encodeMember({ value, ...member }: Fields): Fields {
  const code = String(value);
  return { ...member, value: decodeHostCode(code) === undefined ? encodeHostCode(code) : code };
}

/** Gives groups of columns a `dataIndex`, too, although no figures belong to it. */
function nameGroups({ headerMap, ...columns }: Fields): Fields {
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
function turnRows(grid: Fields): Fields {
  if (toFields(grid.rows).renderHeaders !== true) return grid;
  return { ...grid, records: toList(grid.records).toReversed() };
}

/** Leaves out the level of rows on the first level, and ids that are the same as the host code. */
function writeRow({ groupBy, rowId, ...row }: Fields): Fields {
  return {
    ...row,
    ...(groupBy !== 1 && { groupBy }),
    ...(rowId !== row.hostcode && { rowId }),
  };
}

/** Puts the code of each member into only one of two fields, because servers use either. */
function writeMembers({ records, ...page }: Fields): Fields {
  const members = toList(records).map(toFields);
  const write = ({ name, hostcode, value }: Fields, index: number) =>
    index % 2 === 0 ? { name, hostcode } : { name, value: value ?? hostcode };
  return { ...page, records: members.map(write) };
}

/** Sends only the names of the dimensions, unless one of the filters is a collection. */
function nameFilters({ keyDimIdToGlobalFilterInfoMap: infos, ...others }: Fields): Fields {
  const named = Object.entries(toFields(infos)).map(
    ([key, info]) => [key, toFields(info)] as const,
  );
  if (named.some(([, info]) => info.collectionDisplayText)) {
    return { ...others, keyDimIdToGlobalFilterInfoMap: infos };
  }
  const names = named.map(([key, { keyDimName }]) => [key, keyDimName]);
  return { ...others, keyDimIdToNameMap: Object.fromEntries(names) };
}
