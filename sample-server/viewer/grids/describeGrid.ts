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
/** Beside the text of a header, for its menu. */
const MENU_WIDTH = 12;
const SPARKLINE_WIDTH = 160;
/** Headers up to this length stay on one line. */
const SHORT = 10;

/** A grid in pages, with the rows below opened ones inside of them. */
export function describeGrid(grid: Fields, page: number, pageSize: number): Fields {
  const records = nestRecords(toList(grid.records).map(toFields));
  const totalPages = Math.max(Math.ceil(records.length / pageSize), 1);
  const currentPage = Math.min(Math.max(page, 1), totalPages);
  const shown = records.slice((currentPage - 1) * pageSize, currentPage * pageSize);
  // A single row without a name is a total already.
  const hasNames =
    grid.rows !== undefined || "member" in toFields(toFields(grid.columns).headerMap);
  const rowTotals = hasNames ? toList(grid.rowTotals).map(toFields).map(describeRecord) : [];
  return {
    ...grid,
    // Measured over all pages: whoever sorts or turns one finds each header where it was.
    columns: describeColumns(grid, [...records, ...rowTotals]),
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
  const headers = { ...toFields(headerMap), ...added };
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
    const width = measure([header.text]) + MENU_WIDTH;
    return [id, { ...header, width }];
  });
  return { ...others, headerMap: Object.fromEntries(headers) };
}

/** They show with the rows that need them. The names of all levels stand in one column here. */
function readExpansionColumns(columns: unknown): Record<string, Fields> {
  const own = toList(columns)
    .map(toFields)
    .filter(({ groupBy }) => groupBy === undefined);
  const hide = (header: Fields) => [String(header.dataIndex), { ...header, hidden: true }];
  return Object.fromEntries(own.map(hide));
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
    // What is said of columns is said of their groups too, although no row has a figure for these.
    const isGroup = header.dataIndex === undefined;
    const own = { ...(isSum && { align: "right" }), ...(isGroup && { sortable: true }) };
    return [id, { ...header, ...own, ...describeWidth(header, records) }];
  });
  return Object.fromEntries(described);
}

function describeWidth(
  { dataIndex, text, hasSparkChart, isShowBarcode, hidden }: Fields,
  records: readonly Fields[],
) {
  if (typeof dataIndex !== "string") return {};
  if (hasSparkChart) return { width: SPARKLINE_WIDTH };
  const name = String(text ?? "");
  // A column that comes with the rows below another makes no header higher, or all rows would jump.
  const words = hidden || name.length <= SHORT ? [name] : name.split(/\s/);
  const before = dataIndex === "member" ? BEFORE_NAME : isShowBarcode ? BEFORE_NUMBER : 0;
  const figures = measure(records.map((record) => record[dataIndex])) + before;
  return { width: Math.max(figures, measure(words) + MENU_WIDTH) };
}

/** As wide as the longest of these texts. */
function measure(texts: readonly unknown[]): number {
  const lengths = texts.map((text) => String(text ?? "").length);
  return Math.ceil(Math.max(0, ...lengths) * PIXELS_PER_SIGN) + AROUND_TEXT;
}
