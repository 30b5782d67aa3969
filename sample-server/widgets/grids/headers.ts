import type { Dimension } from "../../company/dimensions.ts";
import { listArticleNumberColumns } from "../articleNumbers.ts";
import type { WidgetView } from "../WidgetView.ts";
import type { ColumnGroup } from "./columns.ts";

/** Returns the field with the names of a level's members, such as "member_2". The first level is 1. */
export function getMemberField(level: number): string {
  return level === 1 ? "member" : `member_${level}`;
}

export function describeMemberColumn(dimension: Dimension, level: number) {
  return {
    dataIndex: getMemberField(level),
    text: dimension.name,
    groupBy: level,
    headerType: "firstBy",
    sortable: level === 1,
  };
}

/** Returns the headers of the columns before the figures, such as that of the members' names. */
function describeMembers(view: WidgetView): readonly RowHeader[] {
  return view.by ? [describeMemberColumn(view.by, 1), ...listArticleNumberColumns(view)] : [];
}

interface RowHeader {
  readonly dataIndex: string;
}

export function describeColumns(
  view: WidgetView,
  groups: readonly ColumnGroup[],
  members = describeMembers(view),
) {
  const columns = groups.flatMap((group) => group.columns);
  const headerTrees: HeaderTree[] = members.map(({ dataIndex }) => ({ id: dataIndex }));
  return {
    headerTrees: [...headerTrees, ...toHeaderTrees(groups)],
    headerMap: {
      ...Object.fromEntries(members.map((header) => [header.dataIndex, header])),
      ...describeHeaders(groups),
    },
    leafHeaders: [...members, ...columns].map(({ dataIndex }) => dataIndex),
  };
}

interface HeaderTree {
  readonly id: string;
  readonly children?: readonly { readonly id: string }[];
}

export function toHeaderTrees(groups: readonly ColumnGroup[]): HeaderTree[] {
  return groups.map(({ id, text, columns }) =>
    text === undefined
      ? { id }
      : { id, children: columns.map(({ dataIndex }) => ({ id: dataIndex })) },
  );
}

export function describeHeaders(groups: readonly ColumnGroup[]): Record<string, object> {
  const headers: Record<string, object> = {};
  for (const { id, text, columns, menu: mobileMenuItems, header } of groups) {
    if (text !== undefined) {
      headers[id] = { text, headerType: "dateTime", mobileMenuItems, ...header };
    }
    for (const { dataIndex, text: caption, measure, menu, header: details } of columns) {
      headers[dataIndex] = {
        dataIndex,
        text: caption,
        measureName: measure.name,
        headerType: "measureField",
        align: "right",
        sortable: true,
        mobileMenuItems: menu,
        ...details,
      };
    }
  }
  return headers;
}
