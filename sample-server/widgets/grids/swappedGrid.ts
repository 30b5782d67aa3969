import { sumRows } from "../../company/query.ts";
import { describeCell, type GridRecord } from "../gridRecords.ts";
import { describeSort, readSort, sortMembers } from "../sorting.ts";
import { listMembersWithFigures, type MemberRow, type WidgetView } from "../WidgetView.ts";
import { type Column, type ColumnGroup, makeColumns, makeSingleColumnGroup } from "./columns.ts";
import { readPinnedHostCodes } from "./grid.ts";
import { describeHeaders, toHeaderTrees } from "./headers.ts";

const MAX_COLUMNS = 50;

/** Creates a grid with a column for each member. The measures are the headers of the rows. */
export function makeSwappedGrid(view: WidgetView) {
  const { periods, groups } = makeColumns(view);
  const measures = groupByMeasure(groups);
  const lines = measures.flatMap(({ columns }) => columns);
  const sort = readSort(view, lines);
  const all = view.by ? sortMembers(listMembersWithFigures(view, view.by, periods), sort) : [];
  const pinned = readPinnedHostCodes(view);
  const isWanted = ({ member }: MemberRow) => member.hostCode === view.parameter.goToHostcode;
  const columns = all.slice(0, Math.max(MAX_COLUMNS, all.findIndex(isWanted) + 1));
  const total = sumRows(all.map(({ row }) => row));
  const summaries = [
    { member: { hostCode: "total", name: "Total" }, row: total },
    {
      member: { hostCode: "average", name: "Average" },
      row: total.map((count) => count / all.length),
    },
  ];
  const isPinned = ({ member }: MemberRow) => pinned.has(member.hostCode);
  const pinnedColumns = columns.filter(isPinned);
  const write = (members: readonly MemberRow[]) =>
    lines.map((line) => makeLineRecord(line, members));
  const others = columns.filter((column) => !isPinned(column));
  return {
    columns: describeMembers(others, summaries),
    rows: {
      renderHeaders: true,
      headerTrees: toHeaderTrees(measures),
      headerMap: describeHeaders(measures),
    },
    records: write([...others, ...summaries]),
    ...(pinnedColumns.length > 0 && {
      pinnedData: { columns: describeMembers(pinnedColumns, []), records: write(pinnedColumns) },
    }),
    byName: view.by?.name,
    sortInfo: describeSort(sort),
    paging: { foundIndex: others.findIndex(isWanted), pageSize: MAX_COLUMNS },
  };
}

/** Converts groups of columns with the same dates into groups with the same measure. */
function groupByMeasure(groups: readonly ColumnGroup[]): ColumnGroup[] {
  const columns = groups.flatMap((group) =>
    group.columns.map((column) => ({ ...column, text: group.text ?? column.text })),
  );
  return [...new Set(columns.map(({ measure }) => measure))].flatMap((measure) => {
    const own = columns.filter((column) => column.measure === measure);
    return groups.every(({ text }) => text === undefined)
      ? own.map(makeSingleColumnGroup)
      : [{ id: `measure_${measure.id}`, text: measure.name, columns: own }];
  });
}

function makeLineRecord(line: Column, members: readonly MemberRow[]): GridRecord {
  const values = members.map(({ member, row }) => describeCell(member.hostCode, line, row));
  return Object.assign({ rowId: line.dataIndex }, ...values);
}

function describeMembers(members: readonly MemberRow[], summaries: readonly MemberRow[]) {
  const describeHeader = ({ member }: MemberRow, headerSubType?: string) => ({
    dataIndex: member.hostCode,
    text: member.name,
    headerType: "firstBy",
    ...(headerSubType ? { headerSubType } : { align: "right" }),
  });
  const headers = [
    ...members.map((member) => describeHeader(member)),
    ...summaries.map((summary) => describeHeader(summary, "totalData")),
  ];
  return {
    headerTrees: headers.map(({ dataIndex }) => ({ id: dataIndex })),
    headerMap: Object.fromEntries(headers.map((header) => [header.dataIndex, header])),
    leafHeaders: headers.map(({ dataIndex }) => dataIndex),
  };
}
