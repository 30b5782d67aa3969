import { encodeBase64 } from "../../../shared/core/base64.ts";
import { readKeyDimension } from "../../widgets/keyDimension.ts";
import {
  type CellStep,
  type ChartMember,
  describeValue,
  hostCodeAt,
  type TappedPlace,
  type TappedPoint,
  toPointRecord,
} from "../memberInfo.ts";
import type { WidgetChart, WidgetPointRecord } from "../WidgetChart.ts";

function nameAt({ xAxis }: WidgetChart, x: number | null | undefined): string | undefined {
  return xAxis?.[0]?.categories?.[x ?? -1];
}

function encodeHostCode(hostCode: string | undefined): string | undefined {
  return hostCode === undefined ? undefined : encodeBase64(hostCode);
}

/**
 * Returns the steps that drill into a segment of a column: first the column's member, then the member of the
 * series.
 */
function stepsToPiece({ chart, widget, series, index }: TappedPoint): readonly CellStep[] {
  const { name = "", hostCode, data } = chart.series?.[series] ?? {};
  const point = toPointRecord(data?.[index]);
  const place = point.x ?? index;
  const encodedHostCode = chart.xAxis?.[0]?.categoryEncodedHostCodes?.[place];
  const outer = {
    keyDim: widget.context?.selectedFirstBy,
    encodedHostCode: encodedHostCode ?? encodeHostCode(point.hostCode),
    memberDescription: nameAt(chart, place) ?? "",
  };
  const inner = {
    keyDim: widget.context?.crossBy,
    encodedHostCode: encodeHostCode(hostCode),
    memberDescription: name,
    isCrossBy: true,
  } as const;
  return hostCode === undefined ? [outer] : [outer, inner];
}

/**
 * Returns the steps that drill into a cell of a tree map. For an inner cell, the outer cell around it comes
 * first.
 */
function stepsToCell({ chart, widget, series, index }: TappedPoint): readonly CellStep[] {
  const { data = [] } = chart.series?.[series] ?? {};
  const cell = toPointRecord(data[index]);
  const outer = cell.parent
    ? data.map(toPointRecord).find(({ id }) => id === cell.parent)
    : undefined;
  const describe = (point: WidgetPointRecord) => ({
    encodedHostCode: encodeHostCode(point.hostCode),
    memberDescription: nameAt(chart, point.x) ?? point.name ?? "",
  });
  const first = { keyDim: widget.context?.selectedFirstBy, ...describe(outer ?? cell) };
  return outer
    ? [first, { keyDim: widget.context?.crossBy, ...describe(cell), isCrossBy: true }]
    : [first];
}

function levelOf(keyDim: unknown) {
  const { keyId, dimId } = readKeyDimension(keyDim) ?? {};
  return { ...(keyId !== undefined && { keyId }), ...(dimId !== undefined && { dimId }) };
}

/**
 * Describes a tapped cell, or a tapped segment of a column. Its only figure is its value, and both of its
 * members can be drilled into.
 */
export function describeCell(tapped: TappedPoint): ChartMember {
  const { chart, series, index } = tapped;
  const own = chart.series?.[series] ?? {};
  const point = toPointRecord(own.data?.[index]);
  const isCell = own.type === "treemap";
  const drillActions = isCell ? stepsToCell(tapped) : stepsToPiece(tapped);
  const named = isCell ? drillActions.at(-1) : drillActions[0];
  // The host code must belong to the same member as the name.
  const hostCode = point.hostCode ?? (isCell ? undefined : hostCodeAt(chart, point.x ?? index));
  return {
    name: named?.memberDescription ?? "",
    hostCode: point.isHostCodePersistent === false ? undefined : (hostCode ?? own.hostCode),
    ...levelOf(named?.keyDim),
    dataFields: [{ fieldName: "", fieldValue: describeValue(tapped, own, point) }],
    drillActions,
  };
}

/** Describes the member whose name on the axis was tapped. Returns undefined if it has no host code. */
export function describeColumn({ chart, widget, index }: TappedPlace): ChartMember | undefined {
  const [axis] = chart.xAxis ?? [];
  const hostCode = hostCodeAt(chart, index);
  const memberDescription = nameAt(chart, index) ?? "";
  if (!hostCode) return undefined;
  const step = {
    keyDim: widget.context?.selectedFirstBy,
    encodedHostCode: axis?.categoryEncodedHostCodes?.[index] ?? encodeHostCode(hostCode),
    memberDescription,
    index: axis?.categoryOffSets?.[index] ?? 0,
  };
  return {
    name: memberDescription,
    hostCode,
    ...levelOf(step.keyDim),
    dataFields: [],
    drillActions: [step],
  };
}
