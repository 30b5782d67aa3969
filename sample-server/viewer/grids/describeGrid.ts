import { encodeHostCode } from "../../widgets/drills/hostCodes.ts";
import { type Fields, parse, toFields, toList } from "../../widgets/json.ts";

/** What pages for large screens draw the marks of good and bad news with. */
const MARKS: Readonly<Record<string, string>> = { green: "#23803b", red: "#c62f28" };
const PIXELS_PER_SIGN = 6.4;
const AROUND_TEXT = 16;
/** Before the names of members, for what opens them. */
const BEFORE_NAME = 40;
/** Before what scanners read, for what shows its bars. */
const BEFORE_NUMBER = 20;
const SPARKLINE_WIDTH = 160;

/** A grid in pages, with the rows below opened ones inside of them. */
export function describeGrid(grid: Fields, page: number, pageSize: number): Fields {
  const records = nestRecords(toList(grid.records).map(toFields));
  const totalPages = Math.max(Math.ceil(records.length / pageSize), 1);
  const currentPage = Math.min(Math.max(page, 1), totalPages);
  const shown = records.slice((currentPage - 1) * pageSize, currentPage * pageSize);
  const rowTotals = toList(grid.rowTotals).map(toFields).map(describeRecord);
  return {
    ...grid,
    columns: describeColumns(grid, [...shown, ...rowTotals]),
    ...(grid.rows !== undefined && { rows: describeRowHeaders(toFields(grid.rows)) }),
    records: shown,
    rowTotals,
    paging: { currentPage, totalPages, pageSize, totalRecords: records.length },
  };
}

/** The rows below one, with the columns that only they need. */
export function describeExpansion(
  answer: Fields,
  complete: (records: readonly Fields[]) => readonly Fields[],
): Fields {
  const { expansions, columns } = toFields(answer.expandedGrid);
  const [expansion] = toList(expansions).map(toFields);
  const children = complete(toList(expansion?.records).map(toFields)).map(describeRecord);
  const headers = readExpansionColumns(columns);
  const [member] = Object.values(describeHeaders({ member: { dataIndex: "member" } }, children));
  return {
    children,
    columns: describeHeaders(headers, children),
    columnWidths: { member: toFields(member).width },
  };
}

/** With the columns of rows below others, which wait until one is opened. */
function describeColumns({ columns, expansionColumns }: Fields, records: readonly Fields[]) {
  const { headerTrees, headerMap, ...others } = toFields(columns);
  const trees = toList(headerTrees);
  const added = readExpansionColumns(expansionColumns);
  const hidden = Object.entries(added).map(([id, header]) => [id, { ...header, hidden: true }]);
  const headers = { ...toFields(headerMap), ...Object.fromEntries(hidden) };
  return {
    ...others,
    headerTrees: trees.toSpliced(1, 0, ...Object.keys(added).map((id) => ({ id }))),
    headerMap: describeHeaders(headers, records),
  };
}

/** They are texts themselves, which don't wrap. */
function describeRowHeaders({ headerMap, ...others }: Fields): Fields {
  const headers = Object.entries(toFields(headerMap)).map(([id, given]) => {
    const { mobileMenuItems: _ofPhones, ...header } = toFields(given);
    const width = Math.ceil(String(header.text ?? "").length * PIXELS_PER_SIGN) + AROUND_TEXT;
    return [id, { ...header, width }];
  });
  return { ...others, headerMap: Object.fromEntries(headers) };
}

/** The names of all levels stand in one column here. */
function readExpansionColumns(columns: unknown): Record<string, Fields> {
  const own = toList(columns)
    .map(toFields)
    .filter(({ groupBy }) => groupBy === undefined);
  return Object.fromEntries(own.map((header) => [String(header.dataIndex), header]));
}

/** Rows come one after the other, each below its parent. */
function nestRecords(records: readonly Fields[]): Fields[] {
  const children = new Map<unknown, Fields[]>();
  for (const record of records) {
    const siblings = children.get(record.parentPath) ?? [];
    children.set(record.parentPath, [...siblings, record]);
  }
  const describe = (record: Fields): Fields => {
    const below = record.path === undefined ? undefined : children.get(record.path);
    const own = describeRecord(record);
    return below ? { ...own, expanded: true, children: below.map(describe) } : own;
  };
  return (children.get(undefined) ?? []).map(describe);
}

function describeRecord(record: Fields): Fields {
  const { hostcode, path, member } = record;
  const name =
    toFields(toList(typeof path === "string" ? parse(path) : []).at(-1)).description ?? member;
  const described = Object.entries(record).flatMap(([field, value]) => {
    if (/^member_\d|_style(Width)?$|^parent/.test(field)) return [];
    if (!field.endsWith("_color")) return [[field, value]];
    return [[field.replace(/_color$/, "_inlineStyle"), `color:${MARKS[String(value)]}`]];
  });
  return {
    ...Object.fromEntries(described),
    member: name,
    memberDescription: name,
    ...(typeof hostcode === "string" && { encodedHostcode: encodeHostCode(hostcode) }),
  };
}

/** Headers with the widths that their columns need. Their own texts can wrap. */
function describeHeaders(headers: Fields, records: readonly Fields[]): Record<string, Fields> {
  const described = Object.entries(headers).map(([id, given]) => {
    const { mobileMenuItems: _ofPhones, ...header } = toFields(given);
    const isSum = header.headerSubType === "totalData";
    return [id, { ...header, ...(isSum && { align: "right" }), ...describeWidth(header, records) }];
  });
  return Object.fromEntries(described);
}

function describeWidth(
  { dataIndex, text, hasSparkChart, isShowBarcode }: Fields,
  records: readonly Fields[],
) {
  if (typeof dataIndex !== "string") return {};
  if (hasSparkChart) return { width: SPARKLINE_WIDTH };
  const words = String(text ?? "").split(/\s/);
  const texts = [...words, ...records.map((record) => String(record[dataIndex] ?? ""))];
  const longest = Math.max(...texts.map(({ length }) => length));
  const before = dataIndex === "member" ? BEFORE_NAME : isShowBarcode ? BEFORE_NUMBER : 0;
  return { width: Math.ceil(longest * PIXELS_PER_SIGN) + AROUND_TEXT + before };
}
