import { type DateRange, formatRange, toIsoTime, yearOf } from "../../company/calendar.ts";
import { type Fields, toFields, toList } from "../json.ts";
import type { WidgetView } from "../view.ts";
import {
  type DateSetup,
  listOwnPeriods,
  nextId,
  readSetup,
  readSetups,
  writeSetup,
} from "./DateSetup.ts";
import { namePeriod, RESOLUTION, RESOLUTIONS } from "./periods.ts";
import {
  LAST_PRESETS,
  nameThisPresets,
  OWN_DATES,
  SAME_TIME_LAST_YEAR,
  settle,
} from "./presets.ts";

/**
 * Returns a preview of a changed date setup. Undefined if the user saves it, because the answer is then the
 * widget.
 */
export function answerDateDialog(view: WidgetView, given: unknown) {
  const { company, setups } = view;
  const { appliedDateSetups, dateSetup, dateSetupIndex, isInitial, updateAction } = toFields(given);
  const known = company.days;
  const index = Number(dateSetupIndex ?? 0);
  if (isInitial === true) {
    const opened = setups[index] ?? beginSetup(view);
    return describe(opened, setups.toSpliced(index, 1, opened), known);
  }
  if (typeof updateAction !== "string") return undefined;
  const applied = readSetups(toList(appliedDateSetups));
  const setup = edit(readSetup(dateSetup), updateAction, toFields(dateSetup), applied[index]);
  const edited = settle(setup, known.last);
  const { first, last } = edited.range;
  if (!(first <= known.last && last >= known.first)) {
    return { errorMessage: `There are only figures for ${formatRange(known)}.` };
  }
  return describe(edited, applied.toSpliced(index, 1, edited), known);
}

/** Returns the setup with which the dialog opens when the user adds one. */
function beginSetup({ company, drill, setups }: WidgetView): DateSetup {
  // Removed dates may still have filters, so their ids must not be used again.
  const filtered = drill.filters.flatMap(({ dateSetupId }) => dateSetupId ?? []);
  const id = nextId([...setups.map((setup) => setup.id), ...filtered]);
  const month = { resolution: RESOLUTION.month, weekEnding: 6, preset: 1, isComplete: false };
  return settle({ ...month, id, range: company.days }, company.days.last);
}

function edit(
  setup: DateSetup,
  updateAction: string,
  { customName }: Fields,
  before: DateSetup = setup,
): DateSetup {
  const { compared } = setup;
  switch (updateAction) {
    case "thisRange":
      return { ...setup, preset: OWN_DATES, range: order(setup.range, before.range) };
    case "lastRange": {
      if (!compared) return setup;
      const range = order(compared.range, before.compared?.range);
      return { ...setup, compared: { ...compared, preset: OWN_DATES, range } };
    }
    case "deleteRange":
      return { ...setup, compared: undefined };
    case "addRange": {
      const { range } = setup;
      return { ...setup, compared: { preset: SAME_TIME_LAST_YEAR, range, isWhole: false } };
    }
    case "customName":
      return { ...setup, name: String(customName) };
    default:
      return setup;
  }
}

/** If the start is after the end, moves the one that the user has not just changed. */
function order({ first, last }: DateRange, before?: DateRange): DateRange {
  if (first <= last) return { first, last };
  return first === before?.first ? { first: last, last } : { first, last: first };
}

function describe(setup: DateSetup, all: readonly DateSetup[], known: DateRange) {
  return {
    dateSetup: {
      setupData: writeSetup(setup, known),
      setupDataList: {
        resolutions: RESOLUTIONS,
        thisDateRangePreConfiguredSetups: nameThisPresets(setup),
        lastDateRangePreConfiguredSetups: LAST_PRESETS,
        dates: listOwnPeriods(setup, known).map((period) => ({
          date: toIsoTime(period.first),
          dateString: namePeriod(period),
          periodYear: yearOf(period.first),
        })),
      },
      dateSetups: all.map((each) => writeSetup(each, known)),
    },
  };
}
