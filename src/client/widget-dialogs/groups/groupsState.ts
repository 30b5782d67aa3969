import type { JsonObject } from "../../../shared/core/json.ts";
import type { Features } from "../../connection/Features.ts";
import type { Cube } from "../../connection/session/LoginResponse.ts";
import { groupingStepFields } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import {
  type By,
  CROSS_BY,
  crossByOf,
  drillPositionOf,
  isSameBy,
  readBys,
  sortByDrillOrder,
} from "./bys.ts";

/** Everything that the user can change in the dialog for groups. */
export interface GroupsState {
  readonly bys: readonly By[];
  readonly cubeId: Cube["id"] | undefined;
}

/**
 * Returns the groups that a widget's path offers. It doesn't contain the second breakdown of a cross tab,
 * which is therefore added.
 */
export function readOfferedBys(
  given: readonly JsonObject[],
  { selectedBys }: Widget,
): readonly By[] {
  const crossBy = crossByOf(readBys(selectedBys) ?? []);
  const bys = readBys(given) ?? [];
  return crossBy ? [...bys.filter((by) => !isSameBy(by, crossBy)), crossBy] : bys;
}

/**
 * Returns a text that is only different if the user has changed something. It leaves out the server's
 * numbers, which can change in each answer.
 */
export function groupsFingerprint({ bys, cubeId }: GroupsState): string {
  const write = ({ keyId, dimId, collectionId, isExpanded }: By) => [
    keyId,
    dimId,
    collectionId,
    isExpanded === true,
  ];
  const crossBy = crossByOf(bys);
  const ordered = sortByDrillOrder(bys);
  // If the widget shows a group outside the order, no other group may have the place 1. Giving it to one is a
  // change, even if the groups stay in the same order.
  const hasFirst = ordered.some((by) => drillPositionOf(by) === 1);
  return JSON.stringify([cubeId, hasFirst, ordered.map(write), crossBy && write(crossBy)]);
}

/**
 * Returns the steps for servers without `modifyGroupBys`. They only contain the groups that the user has
 * chosen, not the whole list.
 */
export function viewBySteps(bys: readonly By[], features: Features): readonly DownLevel[] {
  const findMoved = (order: number) => bys.filter(({ newOrder }) => newOrder === order);
  const describeBy = (by: By) => groupingStepFields(by, features);
  return [
    ...findMoved(CROSS_BY).map((by) => ({ isViewBy: false, isCrossBy: true, ...describeBy(by) })),
    ...findMoved(1).map((by) => ({ isViewBy: true, ...describeBy(by) })),
  ];
}
