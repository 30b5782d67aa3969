import { type DateRange, formatRange, toIsoDateTime, yearOf } from "../../company/calendar.ts";
import { type Fields, toFields, toList } from "../json.ts";
import type { WidgetView } from "../WidgetView.ts";
import {
  type DateSetup,
  describeDateSetup,
  listCompanyPeriods,
  nextId,
  readSetup,
  readSetups,
} from "./DateSetup.ts";
import { formatCompanyPeriod, RESOLUTION, RESOLUTIONS } from "./periods.ts";
import {
  COMPARISON_PRESETS,
  calculateRanges,
  listRangePresets,
  OWN_DATES,
  SAME_TIME_LAST_YEAR,
} from "./presets.ts";

/**
 * Returns a preview of a changed date setup. Undefined if the user saves it, because the answer is then the
 * widget.
 */
export function answerDateDialog(view: WidgetView, data: unknown) {
  const { company, setups } = view;
  const { appliedDateSetups, dateSetup, dateSetupIndex, isInitial, updateAction } = toFields(data);
  const availableDates = company.days;
  const index = Number(dateSetupIndex ?? 0);
  if (isInitial === true) {
    const initialSetup = setups[index] ?? makeAddedSetup(view);
    return describeDialog(initialSetup, setups.toSpliced(index, 1, initialSetup), availableDates);
  }
  if (typeof updateAction !== "string") return undefined;
  const applied = readSetups(toList(appliedDateSetups));
  const setup = applyEdit(readSetup(dateSetup), updateAction, toFields(dateSetup), applied[index]);
  const edited = calculateRanges(setup, availableDates.last);
  const { first, last } = edited.range;
  if (!(first <= availableDates.last && last >= availableDates.first)) {
    return { errorMessage: `There are only figures for ${formatRange(availableDates)}.` };
  }
  return describeDialog(edited, applied.toSpliced(index, 1, edited), availableDates);
}

/** Returns the setup with which the dialog opens when the user adds one. */
function makeAddedSetup({ company, drill, setups }: WidgetView): DateSetup {
  // Removed dates may still have filters, so their ids must not be used again.
  const filtered = drill.filters.flatMap(({ dateSetupId }) => dateSetupId ?? []);
  const id = nextId([...setups.map((setup) => setup.id), ...filtered]);
  const month = { resolution: RESOLUTION.month, weekEnding: 6, preset: 1, isComplete: false };
  return calculateRanges({ ...month, id, range: company.days }, company.days.last);
}

function applyEdit(
  setup: DateSetup,
  updateAction: string,
  { customName }: Fields,
  before: DateSetup = setup,
): DateSetup {
  const { compared } = setup;
  switch (updateAction) {
    case "thisRange":
      return { ...setup, preset: OWN_DATES, range: orderRange(setup.range, before.range) };
    case "lastRange": {
      if (!compared) return setup;
      const range = orderRange(compared.range, before.compared?.range);
      return { ...setup, compared: { ...compared, preset: OWN_DATES, range } };
    }
    case "deleteRange":
      return { ...setup, compared: undefined };
    case "addRange": {
      const { range } = setup;
      return { ...setup, compared: { preset: SAME_TIME_LAST_YEAR, range, hasWholePeriods: false } };
    }
    case "customName":
      return { ...setup, name: String(customName) };
    default:
      return setup;
  }
}

/** If the start is after the end, moves the one that the user has not just changed. */
function orderRange({ first, last }: DateRange, before?: DateRange): DateRange {
  if (first <= last) return { first, last };
  return first === before?.first ? { first: last, last } : { first, last: first };
}

function describeDialog(setup: DateSetup, all: readonly DateSetup[], availableDates: DateRange) {
  return {
    dateSetup: {
      setupData: describeDateSetup(setup, availableDates),
      setupDataList: {
        resolutions: RESOLUTIONS,
        thisDateRangePreConfiguredSetups: listRangePresets(setup),
        lastDateRangePreConfiguredSetups: COMPARISON_PRESETS,
        dates: listCompanyPeriods(setup, availableDates).map((period) => ({
          date: toIsoDateTime(period.first),
          dateString: formatCompanyPeriod(period),
          periodYear: yearOf(period.first),
        })),
      },
      dateSetups: all.map((each) => describeDateSetup(each, availableDates)),
    },
  };
}
