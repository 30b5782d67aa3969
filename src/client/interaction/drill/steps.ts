import { encodeBase64 } from "../../../shared/core/base64.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import {
  collectionOf,
  type KeyDimension,
  keyTextOf,
  nameKeyDimension,
} from "../../widgets/keyDimension.ts";
import type { PathLevel } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";

/*
 * The steps of a widget's drill path. Servers replay them, other clients and stored dashboards hold
 * them: their names and forms are fixed.
 */

/** What is known of the member that a step is about. */
export interface DrillTarget {
  readonly hostCode?: string | undefined;
  /** Of several members at once. */
  readonly hostCodes?: readonly string[] | undefined;
  readonly name?: string | undefined;
  readonly drillActions?: readonly object[] | undefined;
  readonly path?: readonly PathLevel[] | undefined;
}

export const upLevel: DownLevel = { isUplevel: true };

/** Undefined where there is no member to go into, or nothing that the widget is grouped by. */
export function drillInto(widget: Widget, target: DrillTarget): DownLevel | undefined {
  const by = widget.firstBy;
  const { drillActions = [], path = [] } = target;
  if (!by) return undefined;
  if (drillActions.length > 0) return { drillActions };
  if (path.length > 1) return { path };
  return drillIntoMember(widget, by, target);
}

function drillIntoMember(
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
        keyDim: { keyId: by.keyId, dimId: dimensionId, ...collectionOf(by) },
        memberDescription,
      })),
    }),
  };
}

/** The same step puts a member into focus and ends that. */
export function focusOn({ drillActions = [], path }: DrillTarget): DownLevel | undefined {
  if (path) return { focusPath: path };
  if (drillActions.length === 0) return undefined;
  return { focusPath: drillActions.map((action) => withKeyDim({ ...action })) };
}

/** Steps of cross tabs hold theirs already. */
function withKeyDim(action: JsonObject): JsonObject {
  const { keyId, dimId, keyDim = { keyId, dimId } } = action;
  return { ...action, keyDim };
}

/** Back to the level where this was drilled into. */
export function upLevelTo(by: KeyDimension): DownLevel {
  return { ...nameKeyDimension(by), ...upLevel };
}

/** Lets all members of this pass again. */
export function clearMember(by: KeyDimension): DownLevel {
  return nameKeyDimension(by);
}

/** Takes the place of all steps so far. */
export function clearAll(by: KeyDimension): readonly DownLevel[] {
  return [{ ...nameKeyDimension(by), isViewBy: true }, { isClearAll: true }];
}

type FilterAction = "removefilteritem" | "upleveltofilteritem";

/** What the breadcrumb does with one of the widget's filters. */
export function changeFilterItem(action: FilterAction, filterItem: JsonObject): DownLevel {
  return { action, filterItem };
}

/** Lets these members pass one of the widget's filters. */
export function selectMembers(filterItem: JsonObject): DownLevel {
  return { action: "applyselections", filterItem };
}

/** Leads a widget of a single member to those that were searched for. */
export function focusMembers(
  { keyId, dimId }: KeyDimension,
  hostCodes: readonly string[],
): DownLevel {
  return { keyId, dimensionId: dimId, isViewBy: true, hostCodes, isMemberSearch: true };
}

interface DrillBy {
  /** What remains of the steps so far. */
  readonly downLevels: readonly DownLevel[];
  /** Into the member, and on to the new grouping. */
  readonly added: readonly DownLevel[];
}

/** It leads from members to those below them. */
export function isDrill({ drillActions, hostCode, hostCodes, isViewBy, path }: DownLevel): boolean {
  return isViewBy !== true && [drillActions, hostCode, hostCodes, path].some(Boolean);
}

/**
 * Goes into the members that are selected, and groups them by something else. A search for members
 * left a step that selects them: it is used up.
 */
export function drillIntoBy(
  widget: Widget,
  steps: readonly DownLevel[],
  by: KeyDimension,
): DrillBy | undefined {
  const current = widget.firstBy;
  if (!current) return undefined;
  const isSearched = (step: DownLevel) =>
    step.isViewBy === true && keyTextOf(step) === keyTextOf(current);
  const searched = widget.isFocusControlledByAnyCollection ? steps.findLast(isSearched) : undefined;
  const { hostCode, hostCodes } = (searched ?? widget.memberToDrill ?? {}) as DrillTarget;
  const drill = drillInto(widget, { hostCode, hostCodes });
  if (!drill) return undefined;
  const viewBy = { ...nameKeyDimension(by), isViewBy: true, refreshSecondBy: true };
  return { downLevels: steps.filter((step) => !isSearched(step)), added: [drill, viewBy] };
}
