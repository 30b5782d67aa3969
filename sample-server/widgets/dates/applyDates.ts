import { type DateRange, resolveDateChoice } from "../../company/calendar.ts";
import type { Company } from "../../company/company.ts";
import type { DataWidget, WidgetDefinition } from "../definition.ts";
import { type Fields, parseJson, toFields, toList } from "../json.ts";
import { type DateSetup, describeDateSetup, makeInitialSetupId, readSetups } from "./DateSetup.ts";
import { RESOLUTION } from "./periods.ts";
import {
  calculateRanges,
  OWN_DATES,
  SAME_TIME_LAST_YEAR,
  SEVERAL_PERIODS,
  YEAR_TO_DATE,
} from "./presets.ts";
import { findInitialResolution } from "./timeUnits.ts";

const PRESETS = new Map<unknown, number>([
  ["yearToDate", YEAR_TO_DATE],
  ["last30Days", SEVERAL_PERIODS],
]);

/** Later than any step, even if the client's clock is wrong. */
const AFTER_ALL_STEPS = "9999-12-31T00:00:00.000Z";

/** Returns the setups that the widget has from the start: one, unless its designer has added more. */
export function listInitialSetups(
  widget: DataWidget,
  availableDates: DateRange,
): readonly DateSetup[] {
  const { dates = "yearToDate", isCompared, moreDates = [] } = widget;
  const resolution = findInitialResolution(widget);
  return [dates, ...moreDates].map((choice, index) => {
    const compared = { preset: SAME_TIME_LAST_YEAR, range: availableDates, hasWholePeriods: false };
    const isNamed = choice !== "last30Days" || resolution === RESOLUTION.day;
    const setup: DateSetup = {
      id: makeInitialSetupId(index),
      resolution: RESOLUTION.day,
      weekEnding: 6,
      preset: (isNamed && PRESETS.get(choice)) || OWN_DATES,
      range: typeof choice === "string" ? resolveDateChoice(choice, availableDates) : choice,
      isComplete: false,
      compared: isCompared ? compared : undefined,
    };
    // Set the resolution afterwards. Otherwise, the designer's dates would be extended to whole weeks or
    // months.
    return { ...calculateRanges(setup, availableDates.last), resolution };
  });
}

/**
 * Returns how the request changes the dates of its widget. In later requests, the client sends this as a
 * step.
 */
export function readDateChange(dateSetup: string | undefined): Fields[] {
  const { appliedDateSetups, dateSetupIndex, isRemove, isSave } = toFields(parseJson(dateSetup));
  if (isSave !== true && isRemove !== true) return [];
  const removed = isRemove === true && { removedDates: dateSetupIndex };
  return [{ dateSetup: appliedDateSetups, ...removed, applyDownlevelTime: AFTER_ALL_STEPS }];
}

/**
 * Returns the widget with the dates that the user has selected for it, or for a widget that shares its dates.
 */
export function applyDates(
  widget: DataWidget,
  parameters: ReadonlyMap<number, Fields>,
  widgets: readonly WidgetDefinition[],
  availableDates: DateRange,
  /** The times of steps that no longer count. */
  replacedStepTimes?: ReadonlySet<string>,
): DataWidget {
  const sources = widgets.filter(
    (other) =>
      other.id === widget.id || (widget.sharesDates && "sharesDates" in other && other.sharesDates),
  );
  const steps = sources
    .flatMap(({ id }) => readDateSteps(parameters.get(id) ?? {}))
    .filter((step) => !replacedStepTimes?.has(timeOf(step)))
    .sort((one, other) => timeOf(one).localeCompare(timeOf(other)));
  if (steps.length === 0) return widget;
  const dateSetups = steps.reduce(applyDateStep, listInitialSetups(widget, availableDates));
  if (dateSetups.length === 0)
    return { ...widget, failure: "A widget needs at least one date range." };
  return { ...widget, dateSetups, isCompared: dateSetups[0]?.compared !== undefined };
}

/** Without explore mode, clients send the setups, but no steps. */
function readDateSteps({ dateSetups, downLevels }: Fields): Fields[] {
  return [{ dateSetup: dateSetups }, ...toList(downLevels).map(toFields)].filter(
    ({ dateSetup, removedDates }) => Array.isArray(dateSetup) || removedDates !== undefined,
  );
}

function timeOf({ applyDownlevelTime = "" }: Fields): string {
  return String(applyDownlevelTime);
}

function applyDateStep(setups: readonly DateSetup[], { dateSetup, removedDates }: Fields) {
  const sentSetups = Array.isArray(dateSetup) ? readSetups(dateSetup) : setups;
  return sentSetups.filter((_, index) => index !== removedDates);
}

export function describeDateSetups({ dateSetups = [] }: DataWidget, { days }: Company) {
  return { dateSetups: dateSetups.map((setup) => describeDateSetup(setup, days)) };
}
