import type { DimensionId } from "../company/dimensions.ts";
import type { ButtonWidget } from "../widgets/definition.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import type { DashboardContent } from "./definition.ts";
import type { WidgetParameters } from "./parameters.ts";

/** What the buttons of a dashboard do to its filters, and what they have just stopped doing. */
export interface Buttons {
  readonly pressed: readonly ButtonWidget[];
  /**
   * Clients repeat what they find in a filter. These were pressed when they found it, and are no
   * longer: what they had set there goes.
   */
  readonly ended: readonly ButtonWidget[];
}

/**
 * Where two buttons are about the same, the one that was pressed last counts. `isOver` tells whether
 * something else has taken the place of what a button had set at this time.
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
