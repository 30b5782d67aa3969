import { encodeHostCode } from "../../widgets/drills/hostCodes.ts";
import { type Fields, parseJson, toFields, toList } from "../../widgets/json.ts";

/** The colours in which the web viewer shows good and bad changes. */
const MARKS: Readonly<Record<string, string>> = { green: "#23803b", red: "#c62f28" };
const PIXELS_PER_SIGN = 6.4;
const AROUND_TEXT = 16;
/** Space for the button before the name of a member, which expands the row. */
const BEFORE_NAME = 40;
/** Space for the button before an article number, which shows the barcode. */
const BEFORE_NUMBER = 20;
/** Space for the menu beside the text of a header. */
const MENU_WIDTH = 12;
const SPARKLINE_WIDTH = 160;
/** Headers with up to this number of letters stay on one line. */
const SHORT = 10;

/** Returns one page of a grid. Expanded rows contain the rows below them. */
export function describeGrid(grid: Fields, page: number, pageSize: number): Fields {
  const allRecords = toList(grid.records).map(toFields);
  const records = allRecords.filter(({ parentPath }) => parentPath === undefined);
  const lowerRecords = allRecords.filter(({ parentPath }) => parentPath !== undefined);
  const totalPages = Math.max(Math.ceil(records.length / pageSize), 1);
  const currentPage = Math.min(Math.max(page, 1), totalPages);
  const shown = records.slice((currentPage - 1) * pageSize, currentPage * pageSize);
  // If the grid has a single row without a name, this row is already a total.
  const hasNames =
    grid.rows !== undefined || "member" in toFields(toFields(grid.columns).headerMap);
  const rowTotals = hasNames ? toList(grid.rowTotals).map(toFields).map(describeRecord) : [];
  return {
    ...grid,
    // Measure the rows of all pages. This way the columns keep their widths when the user sorts the grid or
    // turns the page.
    columns: describeColumns(grid, [...records, ...rowTotals]),
    ...(grid.rows !== undefined && { rows: describeRowHeaders(toFields(grid.rows)) }),
    records: shown.map((record) => describeRow(record, lowerRecords)),
    rowTotals,
    paging: { currentPage, totalPages, pageSize, totalRecords: records.length },
  };
}

/** Returns the rows below an expanded one, with the columns that only these need. */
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

/** Includes the columns that only lower levels need. They are hidden until a row is expanded. */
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

/** The headers of rows don't wrap, so they are as wide as their text. */
function describeRowHeaders({ headerMap, ...others }: Fields): Fields {
  const headers = Object.entries(toFields(headerMap)).map(([id, headerFields]) => {
    const { mobileMenuItems: _ofPhones, ...header } = toFields(headerFields);
    const width = measure([header.text]) + MENU_WIDTH;
    return [id, { ...header, width }];
  });
  return { ...others, headerMap: Object.fromEntries(headers) };
}

/**
 * Returns the columns that only lower levels need, as hidden ones. Columns with names are left out, because
 * the viewer shows the names of all levels in one column.
 */
function readExpansionColumns(columns: unknown): Record<string, Fields> {
  const own = toList(columns)
    .map(toFields)
    .filter(({ groupBy }) => groupBy === undefined);
  const hide = (header: Fields) => [String(header.dataIndex), { ...header, hidden: true }];
  return Object.fromEntries(own.map(hide));
}

/** Returns the row, which contains those of the lower records that are below it. */
function describeRow(record: Fields, lowerRecords: readonly Fields[]): Fields {
  const children = lowerRecords.filter(({ parentPath }) => parentPath === record.path);
  const row = describeRecord(record);
  if (children.length === 0) return row;
  return {
    ...row,
    expanded: true,
    children: children.map((child) => describeRow(child, lowerRecords)),
  };
}

function describeRecord(record: Fields): Fields {
  const { hostcode, path, member } = record;
  const name =
    toFields(toList(typeof path === "string" ? parseJson(path) : []).at(-1)).description ?? member;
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

/** Adds the widths that the columns need. The texts of the headers can wrap. */
function describeHeaders(headers: Fields, records: readonly Fields[]): Record<string, Fields> {
  const described = Object.entries(headers).map(([id, headerFields]) => {
    const { mobileMenuItems: _ofPhones, ...header } = toFields(headerFields);
    const isSum = header.headerSubType === "totalData";
    // Servers mark groups of columns as sortable, too, although no row has a figure for them.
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
  // The header of a hidden column must not wrap. Otherwise, the headers would become higher when the column
  // appears, and all rows would jump.
  const words = hidden || name.length <= SHORT ? [name] : name.split(/\s/);
  const before = dataIndex === "member" ? BEFORE_NAME : isShowBarcode ? BEFORE_NUMBER : 0;
  const figures = measure(records.map((record) => record[dataIndex])) + before;
  return { width: Math.max(figures, measure(words) + MENU_WIDTH) };
}

/** Returns the width of the longest text, in pixels. */
function measure(texts: readonly unknown[]): number {
  const lengths = texts.map((text) => String(text ?? "").length);
  return Math.ceil(Math.max(0, ...lengths) * PIXELS_PER_SIGN) + AROUND_TEXT;
}
