import { toList } from "../../../shared/core/json.ts";
import type { ViewFlags } from "../state/GridStateValue.ts";
import type { HeaderInfo, HeaderNode, HeaderStructure } from "../state/serverGrid.ts";
import { type ColumnDef, isMemberColumn, isTotalsHeader } from "./ColumnDef.ts";

/** In pixels. Only users can make a column narrower. */
const MIN_DEFAULT_WIDTH = 70;

interface GridContext {
  readonly viewFlags: ViewFlags;
  /** Whether users can't sort the rows by any column, even if its header allows it. */
  readonly isUnsortable: boolean;
  readonly hasChildRows?: boolean;
}

export function buildGridColumnDefs(
  structure: HeaderStructure | undefined,
  context: GridContext,
): readonly ColumnDef[] {
  const headers = structure?.headerMap ?? {};
  const build = (nodes: unknown, { hasChildRows, ...others }: GridContext): ColumnDef[] =>
    toList<HeaderNode | null>(nodes).flatMap((node) => {
      const { id = "", children } = node ?? {};
      const header = headers[id] ?? {};
      if (isHidden(header, others.viewFlags)) return [];
      const def = makeColumnDef(id, header, { ...others, hasChildRows: hasChildRows ?? false });
      return [children?.length ? makeGroup(def, build(children, others)) : def];
    });
  return build(structure?.headerTrees, context);
}

/**
 * Turns a column into a group. Users can't sort by a group. It stays at an edge of the grid if all of its
 * columns do.
 */
function makeGroup(def: ColumnDef, children: readonly ColumnDef[]): ColumnDef {
  const [first] = children;
  const isTogether = children.every(({ pinned }) => pinned === first?.pinned);
  const pinned = def.pinned ?? (isTogether ? first?.pinned : undefined);
  return { ...def, sortable: false, pinned, children };
}

/**
 * Moves date columns after all others, but before the totals at the right edge. Groups of columns are not
 * moved.
 */
export function moveDatesToEnd(defs: readonly ColumnDef[]): readonly ColumnDef[] {
  const rankOf = ({ pinned, children, header }: ColumnDef) => {
    if (pinned === "right") return 2;
    return !children && header.headerType === "dateTime" ? 1 : 0;
  };
  return defs.toSorted((one, other) => rankOf(one) - rankOf(other));
}

/**
 * Whether the user has hidden this column of totals or averages. The flag for this has another name if the
 * grid has row headers.
 */
function isHidden({ headerSubType, dataIndex = "" }: HeaderInfo, view: ViewFlags): boolean {
  const hidesAverages = view.renderHeaders ? view.hideGridAverages : view.hideGridSecondaryAverages;
  const hidesTotals = view.renderHeaders ? view.hideGridTotals : view.hideGridSecondaryTotals;
  if (headerSubType === "totalData") {
    return (hidesAverages && dataIndex === "average") || (hidesTotals && dataIndex === "total");
  }
  if (headerSubType !== "secondaryTotalData") return false;
  return (
    (hidesAverages && dataIndex.startsWith("average")) ||
    (hidesTotals && dataIndex.startsWith("total"))
  );
}

export function makeColumnDef(
  id: string,
  header: HeaderInfo,
  { isUnsortable = false, hasChildRows = false }: Partial<GridContext> = {},
): ColumnDef {
  const { dataIndex: colId = id, headerSubType, locked, headerType } = header;
  const kind = kindOf(colId, header);
  return {
    colId,
    kind,
    headerName: header.text ?? "",
    header,
    defaultWidth: Math.max(MIN_DEFAULT_WIDTH, header.width ?? 0),
    hidden: Boolean(header.hidden),
    sortable: Boolean(header.sortable) && !isUnsortable,
    align: alignOf(header),
    pinned: kind === "member" ? "left" : isTotalsHeader(header) && locked ? "right" : undefined,
    isLocked: kind === "member" || kind === "memberLevel" || headerType === "dateTime",
    color: headerSubType === "customGroup" ? undefined : header.color,
    groupType: groupTypeOf(header),
    hasChildRows: kind === "member" && hasChildRows,
  };
}

function kindOf(colId: string, { hasSparkChart, isShowBarcode }: HeaderInfo): ColumnDef["kind"] {
  if (isMemberColumn(colId)) return "member";
  if (colId.startsWith("member_")) return "memberLevel";
  if (hasSparkChart) return "sparkline";
  return isShowBarcode ? "barcode" : "measure";
}

function alignOf({ align, headerSubType }: HeaderInfo): ColumnDef["align"] {
  if (align === "right") return "right";
  return headerSubType === "none" ? "center" : "left";
}

function groupTypeOf({ isExpanded, headerSubType }: HeaderInfo): ColumnDef["groupType"] {
  if (isExpanded) return "expandedMeasure";
  if (headerSubType === "customGroup") return "customGroup";
  return headerSubType === "none" ? "measure" : "";
}
