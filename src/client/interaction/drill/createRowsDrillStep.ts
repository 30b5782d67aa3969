import type { GridRow } from "../../data-grid/gridData.ts";
import { decodePath } from "../../data-grid/rows/memberPaths.ts";
import { createPathLevels, listDrillLevels } from "../../grid-widgets/drillLevels.ts";
import { getMemberName } from "../../grid-widgets/getRowMember.ts";
import { collectionIdField } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";

/** Returns the step that drills into several rows of a grid at once. All rows must have the same parent. */
export function createRowsDrillStep(
  widget: Widget,
  rows: readonly GridRow[],
): DownLevel | undefined {
  const groupBy = widget.firstBy;
  const [first] = rows;
  if (!groupBy || !first) return undefined;
  const { keyId, keyName, isExpanded, dimId, dimName } = groupBy;
  const dimension = widget.showsKeyMembers
    ? { dimensionId: null }
    : { dimensionId: dimId, dimensionName: dimName };
  const parents = (decodePath(first.path) ?? []).slice(0, -1);
  const memberFields = createMemberFields(rows);
  const levels = listDrillLevels(widget);
  const path = [
    ...createPathLevels(parents, widget).map((step, level) => ({
      ...step,
      keyDim: levels[level],
    })),
    { keyDim: levels[parents.length], ...memberFields },
  ];
  return {
    keyDimension: { keyId, isExpanded, ...collectionIdField(groupBy), ...dimension, keyName },
    keyId,
    ...dimension,
    keyName,
    ...(parents.length > 0 ? { path } : memberFields),
  };
}

/**
 * Returns the fields that identify the members of the rows. `memberDescription` is only set for a single
 * member.
 */
function createMemberFields(rows: readonly GridRow[]) {
  const members = rows.map((row) => ({
    hostCode: row.hostcode,
    description: getMemberName(row),
  }));
  return {
    ...(members.length === 1 && { memberDescription: members[0]?.description }),
    hostCodes: members.map(({ hostCode }) => hostCode),
    members,
  };
}
