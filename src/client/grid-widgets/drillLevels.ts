import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { MemberPath } from "../data-grid/rows/memberPaths.ts";
import { collectionIdField } from "../widgets/keyDimension.ts";
import type { PathLevel } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";

/** Returns the key and dimension of each level of rows, in the server's format. */
export function listDrillLevels(widget: Widget): readonly JsonObject[] {
  const items = widget.viewerPath?.viewerPathItems;
  const lastItem = Array.isArray(items) ? items.at(-1) : undefined;
  if (lastItem) {
    const { firstByMembersList } = toObject(lastItem);
    const members: readonly JsonObject[] = Array.isArray(firstByMembersList)
      ? firstByMembersList
      : [];
    return members.map(({ keyId, dimId }) => ({ keyId, dimensionId: dimId }));
  }
  return widget.drillableBys.map((by) => {
    const { keyId, dimId, isExpanded } = by;
    return { keyId, dimensionId: dimId, isExpanded, ...collectionIdField(by) };
  });
}

/**
 * Returns the path to a member in the server's format, for requests that drill into the member or focus it.
 */
export function createPathLevels(path: MemberPath, widget: Widget): readonly PathLevel[] {
  const levels = listDrillLevels(widget);
  const bys = widget.drillableBys;
  return path.map((item, level) => {
    const { hostCode, description } = typeof item === "string" ? { hostCode: item } : item;
    return {
      keyDim: { ...levels[level], ...collectionIdField(bys[level]) },
      hostCodes: hostCode === undefined ? [] : [hostCode],
      memberDescription: description,
    };
  });
}
