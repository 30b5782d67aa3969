import { chooseRange, type DateRange } from "../../company/calendar.ts";
import type { Company } from "../../company/company.ts";
import type { DataWidget, WidgetDefinition } from "../definition.ts";
import { type Fields, parse, toFields, toList } from "../json.ts";
import { type DateSetup, idOfSetup, readSetups, writeSetup } from "./DateSetup.ts";
import { RESOLUTION } from "./periods.ts";
import { OWN_DATES, SAME_TIME_LAST_YEAR, SEVERAL_DAYS, settle, YEAR_TO_DATE } from "./presets.ts";
import { ownResolution } from "./units.ts";

const PRESETS = new Map<unknown, number>([
  ["yearToDate", YEAR_TO_DATE],
  ["last30Days", SEVERAL_DAYS],
]);

/** Later than any step, even if the client's clock is wrong. */
const AFTER_ALL = "9999-12-31T00:00:00.000Z";

/** Returns the setups that the widget has from the start: one, unless its designer has added more. */
export function listSetups(widget: DataWidget, known: DateRange): readonly DateSetup[] {
  const { dates = "yearToDate", isCompared, moreDates = [] } = widget;
  const resolution = ownResolution(widget);
  return [dates, ...moreDates].map((choice, index) => {
    const compared = { preset: SAME_TIME_LAST_YEAR, range: known, isWhole: false };
    const isNamed = choice !== "last30Days" || resolution === RESOLUTION.day;
    const setup: DateSetup = {
      id: idOfSetup(index),
      resolution: RESOLUTION.day,
      weekEnding: 6,
      preset: (isNamed && PRESETS.get(choice)) || OWN_DATES,
      range: typeof choice === "string" ? chooseRange(choice, known) : choice,
      isComplete: false,
      compared: isCompared ? compared : undefined,
    };
    // Set the resolution afterwards. Otherwise, the designer's dates would be extended to whole weeks or
    // months.
    return { ...settle(setup, known.last), resolution };
  });
}

/**
 * Returns how the request changes the dates of its widget. In later requests, the client sends this as a
 * step.
 */
export function readDateChange(dateSetup: string | undefined): Fields[] {
  const { appliedDateSetups, dateSetupIndex, isRemove, isSave } = toFields(parse(dateSetup));
  if (isSave !== true && isRemove !== true) return [];
  const removed = isRemove === true && { removedDates: dateSetupIndex };
  return [{ dateSetup: appliedDateSetups, ...removed, applyDownlevelTime: AFTER_ALL }];
}

/**
 * Returns the widget with the dates that the user has selected for it, or for a widget that shares its dates.
 */
export function applyDates(
  widget: DataWidget,
  parameters: ReadonlyMap<number, Fields>,
  widgets: readonly WidgetDefinition[],
  known: DateRange,
  /** The times of steps that no longer count. */
  overruled?: ReadonlySet<string>,
): DataWidget {
  const sources = widgets.filter(
    (other) =>
      other.id === widget.id || (widget.sharesDates && "sharesDates" in other && other.sharesDates),
  );
  const steps = sources
    .flatMap(({ id }) => readSteps(parameters.get(id) ?? {}))
    .filter((step) => !overruled?.has(timeOf(step)))
    .sort((one, other) => timeOf(one).localeCompare(timeOf(other)));
  if (steps.length === 0) return widget;
  const dateSetups = steps.reduce(follow, listSetups(widget, known));
  if (dateSetups.length === 0)
    return { ...widget, failure: "A widget needs at least one date range." };
  return { ...widget, dateSetups, isCompared: dateSetups[0]?.compared !== undefined };
}

/** Without explore mode, clients send the setups, but no steps. */
function readSteps({ dateSetups, downLevels }: Fields): Fields[] {
  return [{ dateSetup: dateSetups }, ...toList(downLevels).map(toFields)].filter(
    ({ dateSetup, removedDates }) => Array.isArray(dateSetup) || removedDates !== undefined,
  );
}

function timeOf({ applyDownlevelTime = "" }: Fields): string {
  return String(applyDownlevelTime);
}

function follow(setups: readonly DateSetup[], { dateSetup, removedDates }: Fields) {
  const given = Array.isArray(dateSetup) ? readSetups(dateSetup) : setups;
  return given.filter((_, index) => index !== removedDates);
}

export function writeDates({ dateSetups = [] }: DataWidget, { days }: Company) {
  return { dateSetups: dateSetups.map((setup) => writeSetup(setup, days)) };
}
