import type { DateSetup } from "../../widgets/dates/DateSetup.ts";
import type { WidgetDefinition } from "../../widgets/definition.ts";
import { toFields } from "../../widgets/json.ts";
import type { WidgetAnswer } from "../../widgets/WidgetAnswer.ts";
import type { WidgetChanges } from "../dashboard/changes.ts";
import { describeSorts } from "./sorts.ts";

/** Adds the column settings that dialogs need. */
export function describeColumns(
  answer: WidgetAnswer,
  definition: WidgetDefinition | undefined,
  changes: WidgetChanges,
  setups: readonly DateSetup[],
): WidgetAnswer {
  if (!definition || answer.swapGrid === undefined) return answer;
  const grid = toFields(answer.swapGrid);
  const sortInfo = { ...toFields(grid.sortInfo), ...describeSorts(grid, definition, changes) };
  const context = toFields(answer.context);
  const dateSetupInfos = setups.map(({ id }, index) => ({
    id,
    customHeaderConfiguration: changes.columns?.headers?.[index] ?? null,
  }));
  return {
    ...answer,
    context: { ...context, dateSetupInfos },
    swapGrid: { ...grid, sortInfo },
  };
}
