import { type Fields, toFields } from "../json.ts";

const PREFIX = "series_";

/** Adds ids such as "series_this_1", by which clients of older servers sort columns. */
export function addSeriesIds(grid: object): Fields {
  const { columns, rows, ...others }: Fields = toFields(grid);
  return {
    ...others,
    columns: addSeriesIdsToHeaders(columns),
    ...(rows !== undefined && { rows: addSeriesIdsToHeaders(rows) }),
  };
}

function addSeriesIdsToHeaders(headers: unknown): Fields {
  const { headerMap, ...others } = toFields(headers);
  const named = Object.entries(toFields(headerMap)).map(([id, header]) => {
    const { dataIndex } = toFields(header);
    const isGroup = typeof dataIndex !== "string";
    return [id, isGroup ? header : { ...toFields(header), seriesId: PREFIX + dataIndex }];
  });
  return { ...others, headerMap: Object.fromEntries(named) };
}

/** Converts a sort order with an id such as "series_this_1" into the format of newer servers. */
export function readOlderSort(sort: unknown): Fields {
  const { item2, ...others } = toFields(sort);
  const isNamed = typeof item2 === "string" && item2.startsWith(PREFIX);
  return { ...others, ...(isNamed && { item2: item2.slice(PREFIX.length) }) };
}
