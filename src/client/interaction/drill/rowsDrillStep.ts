import type { GridRow } from "../../data-grid/gridData.ts";
import { decodePath } from "../../data-grid/rows/paths.ts";
import { describePath, listDrillLevels } from "../../grid-widgets/drillLevels.ts";
import { getMemberName } from "../../grid-widgets/tappedRow.ts";
import { collectionIdField } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";

/** Returns a step that drills into several rows of a grid at once. All rows must have the same parent. */
export function rowsDrillStep(widget: Widget, rows: readonly GridRow[]): DownLevel | undefined {
  const by = widget.firstBy;
  const [first] = rows;
  if (!by || !first) return undefined;
  const { keyId, keyName, isExpanded, dimId, dimName } = by;
  const dimension = widget.isKeyListOn
    ? { dimensionId: null }
    : { dimensionId: dimId, dimensionName: dimName };
  const parents = (decodePath(first.path) ?? []).slice(0, -1);
  const chosen = describeMembers(rows);
  const levels = listDrillLevels(widget);
  const path = [
    ...describePath(parents, widget).map((step, level) => ({ ...step, keyDim: levels[level] })),
    { keyDim: levels[parents.length], ...chosen },
  ];
  return {
    keyDimension: { keyId, isExpanded, ...collectionIdField(by), ...dimension, keyName },
    keyId,
    ...dimension,
    keyName,
    ...(parents.length > 0 ? { path } : chosen),
  };
}

/** `memberDescription` is the name of the member, if there is only one. */
function describeMembers(rows: readonly GridRow[]) {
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
