import type { DimensionId } from "../company/dimensions.ts";
import type { ButtonWidget } from "../widgets/definition.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import type { DashboardContent } from "./DashboardContent.ts";
import type { WidgetParameters } from "./widgetParameters.ts";

/** The buttons whose dates and filters apply to the dashboard, and others that were pressed before. */
export interface ButtonStates {
  readonly pressed: readonly ButtonWidget[];
  /** Clients still send the dates and members that these buttons had set. The server must ignore them. */
  readonly formerlyPressed: readonly ButtonWidget[];
}

/**
 * If several buttons set the same filter, or the dates, only the one that was pressed last counts.
 * `isReverted` returns whether the user has since removed what a button had set.
 */
export function readButtonStates(
  { widgets }: Pick<DashboardContent, "widgets">,
  parameters: WidgetParameters,
  isReverted: (button: ButtonWidget, time: string) => boolean = () => false,
): ButtonStates {
  const buttons = widgets
    .filter((widget): widget is ButtonWidget => widget.type === "button")
    .map((button) => ({ button, ...readPresses(parameters.get(button.id)) }));
  const active = buttons
    .filter(({ button, isDown, time }) => isDown && !isReverted(button, time))
    .toSorted((one, other) => (one.time < other.time ? -1 : 1))
    .map(({ button }) => button);
  const pressed = active.filter(
    (button, index) => !active.slice(index + 1).some((later) => setSameThing(button, later)),
  );
  const wereDown = buttons.filter(({ wasDown }) => wasDown).map(({ button }) => button);
  return { pressed, formerlyPressed: wereDown.filter((button) => !pressed.includes(button)) };
}

export function listFilteredDimensions({ members = {} }: ButtonWidget): readonly DimensionId[] {
  return Object.keys(members) as DimensionId[];
}

function setSameThing(one: ButtonWidget, other: ButtonWidget): boolean {
  const bothSetDates = one.dates !== undefined && other.dates !== undefined;
  return (
    bothSetDates ||
    listFilteredDimensions(one).some((id) => listFilteredDimensions(other).includes(id))
  );
}

function readPresses(parameter: Fields | undefined) {
  const presses = toList(parameter?.downLevels)
    .map(toFields)
    .map(({ applyButtonDate, applyButtonFilters, applyDownlevelTime }) => ({
      isDown: applyButtonDate ?? applyButtonFilters,
      time: String(applyDownlevelTime ?? ""),
    }))
    .filter(({ isDown }) => isDown !== undefined);
  const last = presses.at(-1);
  return {
    isDown: last?.isDown === true,
    time: last?.time ?? "",
    wasDown: presses.some(({ isDown }) => isDown === true),
  };
}
