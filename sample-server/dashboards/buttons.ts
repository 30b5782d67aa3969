import type { DimensionId } from "../company/dimensions.ts";
import type { ButtonWidget } from "../widgets/definition.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import type { DashboardContent } from "./definition.ts";
import type { WidgetParameters } from "./parameters.ts";

/** The buttons whose dates and filters apply to the dashboard, and others that were pressed before. */
export interface Buttons {
  readonly pressed: readonly ButtonWidget[];
  /** Clients still send the dates and members that these buttons had set. The server must ignore them. */
  readonly ended: readonly ButtonWidget[];
}

/**
 * If several buttons set the same filter, or the dates, only the one that was pressed last counts.
 * `isReverted` returns whether the user has since removed what a button had set.
 */
export function readButtons(
  { widgets }: Pick<DashboardContent, "widgets">,
  parameters: WidgetParameters,
  isOver: (button: ButtonWidget, time: string) => boolean = () => false,
): Buttons {
  const buttons = widgets
    .filter((widget): widget is ButtonWidget => widget.type === "button")
    .map((button) => ({ button, ...readPresses(parameters.get(button.id)) }));
  const down = buttons
    .filter(({ button, isDown, time }) => isDown && !isOver(button, time))
    .toSorted((one, other) => (one.time < other.time ? -1 : 1))
    .map(({ button }) => button);
  const pressed = down.filter(
    (button, index) => !down.slice(index + 1).some((later) => isAboutSame(button, later)),
  );
  const wereDown = buttons.filter(({ wasDown }) => wasDown).map(({ button }) => button);
  return { pressed, ended: wereDown.filter((button) => !pressed.includes(button)) };
}

export function dimensionsOf({ members = {} }: ButtonWidget): readonly DimensionId[] {
  return Object.keys(members) as DimensionId[];
}

function isAboutSame(one: ButtonWidget, other: ButtonWidget): boolean {
  const isDated = one.dates !== undefined && other.dates !== undefined;
  return isDated || dimensionsOf(one).some((id) => dimensionsOf(other).includes(id));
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
