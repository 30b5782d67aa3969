import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { MemberPath } from "../data-grid/rows/paths.ts";
import { collectionOf } from "../widgets/keyDimension.ts";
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
  return widget.drillableBys.map((by) => {
    const { keyId, dimId, isExpanded } = by;
    return { keyId, dimensionId: dimId, isExpanded, ...collectionOf(by) };
  });
}

/** The steps down to a member, as the server is told to drill into it or to focus on it. */
export function describePath(path: MemberPath, widget: Widget): readonly PathLevel[] {
  const levels = generateFirstByListRequestParameter(widget);
  const bys = widget.drillableBys;
  return path.map((item, level) => {
    const { hostCode, description } = typeof item === "string" ? { hostCode: item } : item;
    return {
      keyDim: { ...levels[level], ...collectionOf(bys[level]) },
      hostCodes: hostCode === undefined ? [] : [hostCode],
      memberDescription: description,
    };
  });
}
