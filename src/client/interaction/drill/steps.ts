import { encodeBase64 } from "../../../shared/core/base64.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import {
  collectionIdField,
  type KeyDimension,
  keyDimensionIdOf,
  pathStepFields,
} from "../../widgets/keyDimension.ts";
import type { PathLevel } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";

/*
 * Creates the steps of a widget. Never change their format, because servers replay them, and saved dashboards
 * contain them.
 */

/** The members into which a step drills. Charts provide `drillActions`, and grids a `path`. */
export interface DrillTarget {
  readonly hostCode?: string | undefined;
  /** Replaces `hostCode` if there are several members. */
  readonly hostCodes?: readonly string[] | undefined;
  readonly name?: string | undefined;
  readonly drillActions?: readonly object[] | undefined;
  readonly path?: readonly PathLevel[] | undefined;
}

export const upLevelStep: DownLevel = { isUplevel: true };

/** Returns undefined if there is no member to drill into, or if the widget isn't grouped. */
export function drillStep(widget: Widget, target: DrillTarget): DownLevel | undefined {
  const by = widget.firstBy;
  const { drillActions = [], path = [] } = target;
  if (!by) return undefined;
  if (drillActions.length > 0) return { drillActions };
  if (path.length > 1) return { path };
  return memberDrillStep(widget, by, target);
}

function memberDrillStep(
  widget: Widget,
  by: KeyDimension,
  target: DrillTarget,
): DownLevel | undefined {
  const { hostCodes, name: memberDescription } = target;
  const hostCode = target.hostCode ?? (widget.isSingleMember && widget.memberToDrill?.hostCode);
  const codes = hostCodes ?? (typeof hostCode === "string" ? [hostCode] : []);
  if (codes.length === 0) return undefined;
  const isList = widget.isKeyListOn;
  const dimensionId = isList ? null : by.dimId;
  return {
    keyId: by.keyId,
    dimensionId,
    ...(!isList && { dimensionName: by.dimName }),
    ...(widget.isFocusControlledByAnyCollection === true && { isFocusCollectionDownlevel: true }),
    keyName: by.keyName,
    ...(hostCodes ? { hostCodes } : { hostCode }),
    memberDescription,
    ...(typeof by.collectionId === "string" && {
      drillActions: codes.map((code) => ({
        encodedHostCode: encodeBase64(code),
        keyDim: { keyId: by.keyId, dimId: dimensionId, ...collectionIdField(by) },
        memberDescription,
      })),
    }),
  };
}

/** Returns a step that focuses a member. The same step also ends the focus. */
export function focusStep({ drillActions = [], path }: DrillTarget): DownLevel | undefined {
  if (path) return { focusPath: path };
  if (drillActions.length === 0) return undefined;
  return { focusPath: drillActions.map((action) => withKeyDim({ ...action })) };
}

/** Steps from cross tabs already contain `keyDim`, all others don't. */
function withKeyDim(action: JsonObject): JsonObject {
  const { keyId, dimId, keyDim = { keyId, dimId } } = action;
  return { ...action, keyDim };
}

/** Goes up in the path until the member of this key and dimension is the last one. */
export function upLevelStepTo(by: KeyDimension): DownLevel {
  return { ...pathStepFields(by), ...upLevelStep };
}

/** Removes the selected members of this key and dimension. */
export function clearMemberStep(by: KeyDimension): DownLevel {
  return pathStepFields(by);
}

/** Returns steps that revert all earlier ones, and keep only the grouping. */
export function clearAllSteps(by: KeyDimension): readonly DownLevel[] {
  return [{ ...pathStepFields(by), isViewBy: true }, { isClearAll: true }];
}

type FilterAction = "removefilteritem" | "upleveltofilteritem";

/** Removes one of the widget's filters, or goes up in the path until this filter is the last one. */
export function filterItemStep(action: FilterAction, filterItem: JsonObject): DownLevel {
  return { action, filterItem };
}

/**
 * Changes the selected members of one of the widget's filters. `filterItem` already contains the new ones.
 */
export function selectMembersStep(filterItem: JsonObject): DownLevel {
  return { action: "applyselections", filterItem };
}

/**
 * For widgets that show a single member at a time. Shows the members that the user has searched for instead.
 */
export function focusMembersStep(
  { keyId, dimId }: KeyDimension,
  hostCodes: readonly string[],
): DownLevel {
  return { keyId, dimensionId: dimId, isViewBy: true, hostCodes, isMemberSearch: true };
}

interface DrillBy {
  /** The earlier steps that are still needed. */
  readonly downLevels: readonly DownLevel[];
  /** One step drills into the members, the other one changes the grouping. */
  readonly added: readonly DownLevel[];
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
 * Drills into the selected members, and groups the result by another key or dimension. If a search has
 * selected these members, its step is no longer needed.
 */
export function drillAndRegroupSteps(
  widget: Widget,
  steps: readonly DownLevel[],
  by: KeyDimension,
): DrillBy | undefined {
  const current = widget.firstBy;
  if (!current) return undefined;
  const isSearched = (step: DownLevel) =>
    step.isViewBy === true && keyDimensionIdOf(step) === keyDimensionIdOf(current);
  const searched = widget.isFocusControlledByAnyCollection ? steps.findLast(isSearched) : undefined;
  const { hostCode, hostCodes } = (searched ?? widget.memberToDrill ?? {}) as DrillTarget;
  const drill = drillStep(widget, { hostCode, hostCodes });
  if (!drill) return undefined;
  const viewBy = { ...pathStepFields(by), isViewBy: true, refreshSecondBy: true };
  return { downLevels: steps.filter((step) => !isSearched(step)), added: [drill, viewBy] };
}
