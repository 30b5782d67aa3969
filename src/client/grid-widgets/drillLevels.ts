import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { MemberPath } from "../../shared/data-grid/rows/paths.ts";
import type { PathLevel } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";

/** What the rows of each level are members of, as requests name it. */
export function generateFirstByListRequestParameter(widget: Widget): readonly JsonObject[] {
  const items = widget.viewerPath?.viewerPathItems;
  const lastItem = Array.isArray(items) ? items.at(-1) : undefined;
  if (lastItem) {
    const { firstByMembersList } = toObject(lastItem);
    const members: readonly JsonObject[] = Array.isArray(firstByMembersList)
      ? firstByMembersList
      : [];
    return members.map(({ keyId, dimId }) => ({ keyId, dimensionId: dimId }));
  }
  return getDrillableBys(widget).map((by) => {
    const { keyId, dimId, isExpanded } = by;
    return { keyId, dimensionId: dimId, isExpanded, ...collectionOf(by) };
  });
}

/** The steps down to a member, as the server is told to drill into it or to focus on it. */
export function describePath(path: MemberPath, widget: Widget): readonly PathLevel[] {
  const levels = generateFirstByListRequestParameter(widget);
  const bys = getDrillableBys(widget);
  return path.map((item, level) => {
    const { hostCode, description } = typeof item === "string" ? { hostCode: item } : item;
    return {
      keyDim: { ...levels[level], ...collectionOf(bys[level]) },
      hostCodes: hostCode === undefined ? [] : [hostCode],
      memberDescription: description,
    };
  });
}

/** What the widget can be drilled into, in that order. */
export function getDrillableBys({ selectedBys = [] }: Widget): readonly JsonObject[] {
  return selectedBys
    .filter(({ drillOrder }) => Number(drillOrder) > 0)
    .toSorted((one, other) => Number(one.drillOrder) - Number(other.drillOrder));
}

function collectionOf({ collectionId }: JsonObject = {}): JsonObject {
  return typeof collectionId === "string" ? { collectionId } : {};
}
