import { encodeBase64 } from "../../../shared/core/base64.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import {
  collectionIdField,
  type KeyDimension,
  keyDimensionIdOf,
  keyNamesForStep,
} from "../../widgets/keyDimension.ts";
import type { PathLevel } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";

/*
 * The steps of widgets. Never change their format, because servers repeat them, and saved dashboards contain
 * them.
 */

/** The members into which a step drills. Charts provide `drillActions`, and grids a `path`. */
export interface DrillTarget {
  readonly hostCode?: string | undefined;
  /** The host codes of several members. They replace `hostCode`. */
  readonly hostCodes?: readonly string[] | undefined;
  readonly name?: string | undefined;
  readonly drillActions?: readonly object[] | undefined;
  readonly path?: readonly PathLevel[] | undefined;
}

export const upLevelStep: DownLevel = { isUplevel: true };

/**
 * Returns the step that drills into members. Returns undefined if there is no member, or if the widget isn't
 * grouped.
 */
export function createDrillStep(widget: Widget, target: DrillTarget): DownLevel | undefined {
  const groupBy = widget.firstBy;
  const { drillActions = [], path = [] } = target;
  if (!groupBy) return undefined;
  if (drillActions.length > 0) return { drillActions };
  if (path.length > 1) return { path };
  return createMemberDrillStep(widget, groupBy, target);
}

function createMemberDrillStep(
  widget: Widget,
  groupBy: KeyDimension,
  target: DrillTarget,
): DownLevel | undefined {
  const { hostCodes, name: memberDescription } = target;
  const hostCode = target.hostCode ?? (widget.showsSingleMember && widget.memberToDrill?.hostCode);
  const codes = hostCodes ?? (typeof hostCode === "string" ? [hostCode] : []);
  if (codes.length === 0) return undefined;
  const showsKeyMembers = widget.showsKeyMembers;
  const dimensionId = showsKeyMembers ? null : groupBy.dimId;
  return {
    keyId: groupBy.keyId,
    dimensionId,
    ...(!showsKeyMembers && { dimensionName: groupBy.dimName }),
    ...(widget.isFocusControlledByAnyCollection === true && { isFocusCollectionDownlevel: true }),
    keyName: groupBy.keyName,
    ...(hostCodes ? { hostCodes } : { hostCode }),
    memberDescription,
    ...(typeof groupBy.collectionId === "string" && {
      drillActions: codes.map((code) => ({
        encodedHostCode: encodeBase64(code),
        keyDim: { keyId: groupBy.keyId, dimId: dimensionId, ...collectionIdField(groupBy) },
        memberDescription,
      })),
    }),
  };
}

/**
 * Returns the step that focuses a member, so that linked widgets show it. Sending the same step again ends
 * the focus.
 */
export function createFocusStep({ drillActions = [], path }: DrillTarget): DownLevel | undefined {
  if (path) return { focusPath: path };
  if (drillActions.length === 0) return undefined;
  return { focusPath: drillActions.map((action) => addKeyDimension({ ...action })) };
}

/** Adds `keyDim` to a step of a path. Only the steps of cross tabs already contain this field. */
function addKeyDimension(action: JsonObject): JsonObject {
  const { keyId, dimId, keyDim = { keyId, dimId } } = action;
  return { ...action, keyDim };
}

/** Returns the step that goes up in the path, until the member of this key and dimension is the last one. */
export function createUpLevelStepTo(keyDimension: KeyDimension): DownLevel {
  return { ...keyNamesForStep(keyDimension), ...upLevelStep };
}

/** Returns the step that removes the selected members of this key and dimension. */
export function createClearMembersStep(keyDimension: KeyDimension): DownLevel {
  return keyNamesForStep(keyDimension);
}

/** Returns the steps that revert all earlier steps of a widget, but keep its grouping. */
export function createResetSteps(groupBy: KeyDimension): readonly DownLevel[] {
  return [{ ...keyNamesForStep(groupBy), isViewBy: true }, { isClearAll: true }];
}

type FilterAction = "removefilteritem" | "upleveltofilteritem";

/**
 * Returns the step that removes one of the widget's filters, or that goes up in the path until this filter is
 * the last item.
 */
export function createFilterItemStep(action: FilterAction, filterItem: JsonObject): DownLevel {
  return { action, filterItem };
}

/**
 * Returns the step that changes which members are selected in one of the widget's filters. `filterItem` is
 * the filter with the new members.
 */
export function createSelectMembersStep(filterItem: JsonObject): DownLevel {
  return { action: "applyselections", filterItem };
}

/**
 * Returns the step that shows the members for which the user has searched. Only for widgets that show a
 * single member at a time.
 */
export function createFocusMembersStep(
  { keyId, dimId }: KeyDimension,
  hostCodes: readonly string[],
): DownLevel {
  return { keyId, dimensionId: dimId, isViewBy: true, hostCodes, isMemberSearch: true };
}

interface DrillAndRegroupSteps {
  /** The widget's earlier steps, without those that are no longer needed. */
  readonly remainingSteps: readonly DownLevel[];
  /** The steps that drill into the members, and then change the grouping. */
  readonly newSteps: readonly DownLevel[];
}

export function isDrillStep({
  drillActions,
  hostCode,
  hostCodes,
  isViewBy,
  path,
}: DownLevel): boolean {
  return isViewBy !== true && [drillActions, hostCode, hostCodes, path].some(Boolean);
}

/**
 * Returns the steps that drill into the selected members, and group the result by another key or dimension.
 * If the members were selected by a search, the step of this search is no longer needed.
 */
export function createDrillAndRegroupSteps(
  widget: Widget,
  steps: readonly DownLevel[],
  newGroupBy: KeyDimension,
): DrillAndRegroupSteps | undefined {
  const currentGroupBy = widget.firstBy;
  if (!currentGroupBy) return undefined;
  const isSearchStep = (step: DownLevel) =>
    step.isViewBy === true && keyDimensionIdOf(step) === keyDimensionIdOf(currentGroupBy);
  const searchStep = widget.isFocusControlledByAnyCollection
    ? steps.findLast(isSearchStep)
    : undefined;
  const { hostCode, hostCodes } = (searchStep ?? widget.memberToDrill ?? {}) as DrillTarget;
  const drill = createDrillStep(widget, { hostCode, hostCodes });
  if (!drill) return undefined;
  const viewBy = { ...keyNamesForStep(newGroupBy), isViewBy: true, refreshSecondBy: true };
  return { remainingSteps: steps.filter((step) => !isSearchStep(step)), newSteps: [drill, viewBy] };
}
