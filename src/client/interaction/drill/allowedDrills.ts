import { ALL_MEMBERS } from "../../widgets/Filter.ts";
import type { TappedMember } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { DownLevel } from "../../widgets/WidgetParameters.ts";
import { isDrillStep } from "./steps.ts";

type TappedRow = TappedMember["row"];

const DRILLABLE_COLUMNS = ["default", "measure", "crossBy"];

const isTotalOrAverage = (row: TappedRow) => row?.rowId === "total" || row?.rowId === "average";

/** The first condition that applies decides, so their order matters. */
export function isDrillDownAllowed(widget: Widget, row: TappedRow): boolean {
  const { context, isFocusControlledByAnyCollection, properties } = widget;
  if (isTotalOrAverage(row)) return false;
  if (row?.leaf === true) return false;
  if (row?.leaf !== false && context?.isDrillDownAllowed !== true) return false;
  if (widget.showsSingleMember) {
    const member = widget.shownMember;
    if (!member) return false;
    return isFocusControlledByAnyCollection === true || member.hostCode !== ALL_MEMBERS;
  }
  const { columnsGroupedBy } = properties ?? {};
  return !columnsGroupedBy || DRILLABLE_COLUMNS.includes(String(columnsGroupedBy));
}

export function isDrillUpAllowed(
  { context, isLoaded }: Widget,
  row: TappedRow,
  steps: readonly DownLevel[] = [],
): boolean {
  if (isTotalOrAverage(row)) return false;
  // Some servers send no data for a widget without figures (strict: `leaveOutEmptyWidgets`). Then, only the
  // widget's last step shows whether the user can go back up.
  const hasDrilledDown = !isLoaded && isDrillStep(steps.at(-1) ?? {});
  return hasDrilledDown || context?.isDrillUpAllowed === true;
}
