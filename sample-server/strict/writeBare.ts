import { decodeHostCode, encodeHostCode } from "../widgets/drills/hostCodes.ts";
import { type Fields, parse, toFields, toList } from "../widgets/json.ts";
import { fixed, optional, silent, texts } from "./answers.ts";
import { writeBareChart } from "./writeBareChart.ts";

const OWN_WORD = "filter";

/** As a phone takes it, or at least as long. */
const PASTED = `<img alt="" width="8" height="8" src="data:image/svg+xml;base64,${btoa(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path d="M0 0h1v1H0z"/>${" ".repeat(100_000)}</svg>`,
)}">`;

/** Some records have another form, too. */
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
  // Nobody has asked for filters where they are missing.
  "location/getLocations": (found) => ({ filters: [], ...found }),
  "dashboard/tree": praiseNewFolder,
};

/** Says the same as a tidy answer, with no more than clients may count on. */
export function writeBare(operation: string, answer: unknown): unknown {
  if (answer instanceof Response) return answer;
  const { success, errorMessage } = toFields(answer);
  const body = success === false || errorMessage ? undefined : fixed[operation];
  if (body === "") return new Response(null, { status: 204 });
  return typeof body === "string"
    ? new Response(body)
    : (body ?? write(toJson(answer), operation, 0));
}

/** Dates become texts, and what is undefined goes. */
function toJson(value: unknown): unknown {
  return parse(JSON.stringify(value));
}

/** The place is a field, with the one around it: `chart.series`. */
function write(value: unknown, place: string, position: number): unknown {
  if (Array.isArray(value)) return value.map((each, index) => write(each, place, index));
  if (typeof value !== "object" || value === null) return value;
  const field = place.slice(place.lastIndexOf(".") + 1);
  const record = forms[field]?.(toFields(value)) ?? toFields(value);
  const turn = typeof record.id === "number" ? record.id : position;
  // What isn't there is null in one record, and missing in the next.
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

/** This server has names of its own for filters. Their first words are still key and dimension. */
function writeKey(key: string): string {
  return /^\d+ -?\d+$/.test(key) ? `${key} ${OWN_WORD}` : key;
}

/** Clients send the names back, in whatever they have selected, and ids in what they got as a whole. */
export function readKeys(text: string): string {
  return text
    .replaceAll(new RegExp(`"(\\d+ -?\\d+) ${OWN_WORD}"`, "g"), '"$1"')
    .replaceAll(/"(keyId|dimId|dimensionId)":"(-?\d+)"/g, '"$1":$2');
}

/** Whoever may not change what is in a category learns that on the attempt. */
function leaveOutCategories({ categories: _, ...answer }: Fields): Fields {
  return answer;
}

/** Nothing has to encode the address of a page. */
function writePlainly({ orvaneAuthenticationServiceUrl: address, ...params }: Fields): Fields {
  return { ...params, orvaneAuthenticationServiceUrl: decodeURIComponent(String(address)) };
}

/** What can be set for grids has a section of its own. */
function liftGridSettings({ exploreAdvanced, ...sections }: Fields): Fields {
  const { gridSettings, ...advanced } = toFields(exploreAdvanced);
  return { ...sections, exploreAdvanced: advanced, gridSettings };
}

/** They come with the tree. */
function leaveOutPlace({ identifier: _, folderId: __, ...collection }: Fields): Fields {
  return collection;
}

/** Only of a new folder this server says that it succeeded, and of all else that it didn't. */
function praiseNewFolder({ success, ...answer }: Fields): Fields {
  return success === false || answer.updatedNode ? { success, ...answer } : answer;
}

/** While a dashboard opens, its filters may be told as widgets. */
function putFiltersAmongWidgets({ filters, ...dashboard }: Fields): Fields {
  if (!filters) return dashboard;
  return { ...dashboard, widgets: [...toList(dashboard.widgets), ...toList(filters)] };
}

/** Nothing need say which form of a widget is out of date. */
function leaveOutAge({ chartDirty: _, gridDirty: __, ...widget }: Fields): Fields {
  return widget;
}

/** A map shows as one as long as nobody asks for its figures. */
function leaveOutMode({ properties, ...widget }: Fields): Fields {
  const { mode, ...others } = toFields(properties);
  const isMap = widget.type === "geoWidget" && mode !== "grid";
  return { ...widget, properties: isMap ? others : properties };
}

/** Whoever wrote the texts had pictures at hand, and no wish to upload them first. */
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

/** Also those of the whole dashboard can be removed where they narrow a widget. */
function writeFilterOfWidget(filter: Fields): Fields {
  const written = writeFilter(filter);
  if (filter.group !== "workspace") return written;
  return { ...written, permissions: { ...toFields(filter.permissions), remove: true } };
}

const LONG_CHOICE = 15;
const LISTED = 10;

/** Of a long choice, only the first members are listed with a dashboard or a widget. */
function listSome(filter: Fields): Fields {
  const members = toList(filter.members);
  return members.length > LONG_CHOICE ? { ...filter, members: members.slice(0, LISTED) } : filter;
}

/** Whether a client sends back no more of a choice than it was told. */
export function isListOf(given: readonly unknown[], chosen: readonly unknown[]): boolean {
  const codes = new Set(chosen.map(readCode));
  const isPart = given.every((member) => codes.has(readCode(member)));
  return isPart && given.length === LISTED && chosen.length > LONG_CHOICE;
}

/** What the server has chosen itself, as in a part of a map, stands there by its codes alone. */
function readCode(member: unknown): unknown {
  return typeof member === "string" ? member : toFields(member).value;
}

/** The year of a period stands beside its name. */
function namePeriod({ dateString, ...period }: Fields): Fields {
  return { ...period, dateString: String(dateString).replace(/ \d{4}$/, "") };
}

function encodeMember({ value, ...member }: Fields): Fields {
  const code = String(value);
  return { ...member, value: decodeHostCode(code) === undefined ? encodeHostCode(code) : code };
}

/** Groups of columns have a data index like these, although there are no figures under it. */
function nameGroups({ headerMap, ...columns }: Fields): Fields {
  if (!headerMap) return columns;
  const headers = Object.entries(toFields(headerMap)).map(([dataIndex, header]) => [
    dataIndex,
    { dataIndex, ...toFields(header) },
  ]);
  return { ...columns, headerMap: Object.fromEntries(headers) };
}

/** Rows with headers of their own name these, and so can come in any order. */
function turnRows(grid: Fields): Fields {
  if (toFields(grid.rows).renderHeaders !== true) return grid;
  return { ...grid, records: toList(grid.records).toReversed() };
}

/** Rows of the first level, which are named by their members. */
function writeRow({ groupBy, rowId, ...row }: Fields): Fields {
  return {
    ...row,
    ...(groupBy !== 1 && { groupBy }),
    ...(rowId !== row.hostcode && { rowId }),
  };
}

/** Each member has its code in one of two fields. */
function writeMembers({ records, ...page }: Fields): Fields {
  const members = toList(records).map(toFields);
  const write = ({ name, hostcode, value }: Fields, index: number) =>
    index % 2 === 0 ? { name, hostcode } : { name, value: value ?? hostcode };
  return { ...page, records: members.map(write) };
}

/** Plain names do, as long as no collection is among them. */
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
