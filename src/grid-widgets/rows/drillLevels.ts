import type { JsonObject, Widget } from "../../widgets/Widget.ts";
import { toObject } from "../gridData.ts";

/** What the rows of each level are members of, as requests name it. */
export function generateFirstByListRequestParameter({
  viewerPath,
  selectedBys = [],
}: Widget): readonly JsonObject[] {
  const items = viewerPath?.viewerPathItems;
  const lastItem = Array.isArray(items) ? items.at(-1) : undefined;
  if (lastItem) {
    const { firstByMembersList } = toObject(lastItem);
    const members: readonly JsonObject[] = Array.isArray(firstByMembersList)
      ? firstByMembersList
      : [];
    return members.map(({ keyId, dimId }) => ({ keyId, dimensionId: dimId }));
  }
  return selectedBys
    .filter(({ drillOrder }) => Number(drillOrder) > 0)
    .toSorted((one, other) => Number(one.drillOrder) - Number(other.drillOrder))
    .map(({ keyId, dimId, isExpanded, collectionId }) => ({
      keyId,
      dimensionId: dimId,
      isExpanded,
      ...(typeof collectionId === "string" && { collectionId }),
    }));
}
