import type { JsonObject } from "../../../shared/core/json.ts";
import type { Features } from "../../connection/Features.ts";
import type { Cube } from "../../connection/session/LoginResponse.ts";
import { groupingStepFields } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import {
  CROSS_BY,
  effectiveDrillPositionOf,
  findCrossBy,
  type GroupBy,
  isSameGroupBy,
  readGroupBys,
  sortByDrillOrder,
} from "./groupBys.ts";

/** Everything that the user can change in the dialog for group-bys. */
export interface GroupByState {
  readonly bys: readonly GroupBy[];
  readonly cubeId: Cube["id"] | undefined;
}

/**
 * Reads the group-bys that the server has sent for a widget's path. The cross-by of a cross tab isn't among
 * them, so it is added.
 */
export function readPathGroupBys(
  data: readonly JsonObject[],
  { selectedBys }: Widget,
): readonly GroupBy[] {
  const crossBy = findCrossBy(readGroupBys(selectedBys) ?? []);
  const bys = readGroupBys(data) ?? [];
  return crossBy ? [...bys.filter((by) => !isSameGroupBy(by, crossBy)), crossBy] : bys;
}

/**
 * Returns a text that only changes when the user has changed something. It doesn't contain the positions that
 * the server sends, because these can differ between two answers.
 */
export function fingerprintOfGroupBys({ bys, cubeId }: GroupByState): string {
  const write = ({ keyId, dimId, collectionId, isExpanded }: GroupBy) => [
    keyId,
    dimId,
    collectionId,
    isExpanded === true,
  ];
  const crossBy = findCrossBy(bys);
  const ordered = sortByDrillOrder(bys);
  // If the widget shows a group-by outside the drill order, the order has no first group-by. Making one the
  // first is a change, even if the list looks the same.
  const hasFirst = ordered.some((by) => effectiveDrillPositionOf(by) === 1);
  return JSON.stringify([cubeId, hasFirst, ordered.map(write), crossBy && write(crossBy)]);
}

/**
 * Returns the steps that apply changed group-bys on servers without `modifyGroupBys`. They contain only the
 * group-bys that the user has moved.
 */
export function buildViewBySteps(
  bys: readonly GroupBy[],
  features: Features,
): readonly DownLevel[] {
  const findMoved = (order: number) => bys.filter(({ newOrder }) => newOrder === order);
  const describeBy = (by: GroupBy) => groupingStepFields(by, features);
  return [
    ...findMoved(CROSS_BY).map((by) => ({ isViewBy: false, isCrossBy: true, ...describeBy(by) })),
    ...findMoved(1).map((by) => ({ isViewBy: true, ...describeBy(by) })),
  ];
}
