import type { WidgetAnswer } from "../../widgets/answer.ts";
import type { WidgetDefinition } from "../../widgets/definition.ts";
import { toFields } from "../../widgets/json.ts";
import type { WidgetChanges } from "../OpenDashboard.ts";
import { describeSorts } from "./sorts.ts";

/** Tells what dialogs need to know of what was set for the columns of a grid. */
export function describeColumns(
  answer: WidgetAnswer,
  definition: WidgetDefinition | undefined,
  changes: WidgetChanges,
): WidgetAnswer {
  if (!definition || answer.swapGrid === undefined) return answer;
  const grid = toFields(answer.swapGrid);
  const sortInfo = { ...toFields(grid.sortInfo), ...describeSorts(grid, definition, changes) };
  return { ...answer, swapGrid: { ...grid, sortInfo } };
}
