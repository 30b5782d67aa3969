import { encodeBase64 } from "../../../shared/core/base64.ts";
import { readKeyDimension } from "../../widgets/keyDimension.ts";
import {
  type ChartMember,
  type CrossTabStep,
  findHostCode,
  formatPointValue,
  type TappedPoint,
  type TappedPosition,
  toPointRecord,
} from "../chartMembers.ts";
import type { WidgetChart, WidgetPointRecord } from "../WidgetChart.ts";

function getColumnName({ xAxis }: WidgetChart, x: number | null | undefined): string | undefined {
  return xAxis?.[0]?.categories?.[x ?? -1];
}

function encodeHostCode(hostCode: string | undefined): string | undefined {
  return hostCode === undefined ? undefined : encodeBase64(hostCode);
}

/**
 * Returns the steps that drill into a segment of a column: first the column's member, then the member of the
 * series.
 */
function createStepsToSegment({
  chart,
  widget,
  series,
  index,
}: TappedPoint): readonly CrossTabStep[] {
  const { name = "", hostCode, data } = chart.series?.[series] ?? {};
  const point = toPointRecord(data?.[index]);
  const place = point.x ?? index;
  const encodedHostCode = chart.xAxis?.[0]?.categoryEncodedHostCodes?.[place];
  const outer = {
    keyDim: widget.context?.selectedFirstBy,
    encodedHostCode: encodedHostCode ?? encodeHostCode(point.hostCode),
    memberDescription: getColumnName(chart, place) ?? "",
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
function createStepsToCell({ chart, widget, series, index }: TappedPoint): readonly CrossTabStep[] {
  const { data = [] } = chart.series?.[series] ?? {};
  const cell = toPointRecord(data[index]);
  const outer = cell.parent
    ? data.map(toPointRecord).find(({ id }) => id === cell.parent)
    : undefined;
  const describe = (point: WidgetPointRecord) => ({
    encodedHostCode: encodeHostCode(point.hostCode),
    memberDescription: getColumnName(chart, point.x) ?? point.name ?? "",
  });
  const first = { keyDim: widget.context?.selectedFirstBy, ...describe(outer ?? cell) };
  return outer
    ? [first, { keyDim: widget.context?.crossBy, ...describe(cell), isCrossBy: true }]
    : [first];
}

function getKeyAndDimension(keyDim: unknown) {
  const { keyId, dimId } = readKeyDimension(keyDim) ?? {};
  return { ...(keyId !== undefined && { keyId }), ...(dimId !== undefined && { dimId }) };
}

/**
 * Returns the member of a tapped cell of a tree map, or of a tapped column. The steps drill into both members
 * to which the tapped value belongs.
 */
export function getCrossTabMember(tapped: TappedPoint): ChartMember {
  const { chart, series, index } = tapped;
  const ownSeries = chart.series?.[series] ?? {};
  const point = toPointRecord(ownSeries.data?.[index]);
  const isCell = ownSeries.type === "treemap";
  const drillActions = isCell ? createStepsToCell(tapped) : createStepsToSegment(tapped);
  const namedStep = isCell ? drillActions.at(-1) : drillActions[0];
  // A segment gets the name of its column's member, so it also needs that member's host code.
  const hostCode = point.hostCode ?? (isCell ? undefined : findHostCode(chart, point.x ?? index));
  return {
    name: namedStep?.memberDescription ?? "",
    hostCode: point.isHostCodePersistent === false ? undefined : (hostCode ?? ownSeries.hostCode),
    ...getKeyAndDimension(namedStep?.keyDim),
    dataFields: [{ fieldName: "", fieldValue: formatPointValue(tapped, ownSeries, point) }],
    drillActions,
  };
}

/** Returns the member whose name below a column was tapped, or undefined if it has no host code. */
export function getCrossTabAxisMember({
  chart,
  widget,
  index,
}: TappedPosition): ChartMember | undefined {
  const [axis] = chart.xAxis ?? [];
  const hostCode = findHostCode(chart, index);
  const memberDescription = getColumnName(chart, index) ?? "";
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
    ...getKeyAndDimension(step.keyDim),
    dataFields: [],
    drillActions: [step],
  };
}
