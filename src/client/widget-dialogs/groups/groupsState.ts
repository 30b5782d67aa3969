import type { JsonObject } from "../../../shared/core/json.ts";
import type { Features } from "../../connection/Features.ts";
import type { Cube } from "../../connection/session/LoginResponse.ts";
import { describeKeyDimension } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import { type By, CROSS_BY, crossByOf, inOrder, isSameBy, placeOf, readBys } from "./bys.ts";

/** What is changed, until it is applied or given up. */
export interface GroupsState {
  readonly bys: readonly By[];
  readonly cubeId: Cube["id"] | undefined;
}

/** Paths tell only what the widget could show first. The second breakdown stays what it is. */
export function chooseFrom(given: readonly JsonObject[], { selectedBys }: Widget): readonly By[] {
  const crossBy = crossByOf(readBys(selectedBys) ?? []);
  const bys = readBys(given) ?? [];
  return crossBy ? [...bys.filter((by) => !isSameBy(by, crossBy)), crossBy] : bys;
}

/** What matters of it. The server numbers things anew with each answer. */
export function describeGroups({ bys, cubeId }: GroupsState): string {
  const write = ({ keyId, dimId, collectionId, isExpanded }: By) => [
    keyId,
    dimId,
    collectionId,
    isExpanded === true,
  ];
  const crossBy = crossByOf(bys);
  const ordered = inOrder(bys);
  // The order may begin higher, as long as the widget shows a group outside of it.
  const hasFirst = ordered.some((by) => placeOf(by) === 1);
  return JSON.stringify([cubeId, hasFirst, ordered.map(write), crossBy && write(crossBy)]);
}

/** What servers without `modifyGroupBys` are told: what was chosen, not the whole list. */
export function viewBySteps(bys: readonly By[], features: Features): readonly DownLevel[] {
  const findMoved = (order: number) => bys.filter(({ newOrder }) => newOrder === order);
  const describeBy = (by: By) => describeKeyDimension(by, features);
  return [
    ...findMoved(CROSS_BY).map((by) => ({ isViewBy: false, isCrossBy: true, ...describeBy(by) })),
    ...findMoved(1).map((by) => ({ isViewBy: true, ...describeBy(by) })),
  ];
}
