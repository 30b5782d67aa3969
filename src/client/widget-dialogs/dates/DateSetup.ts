import type { JsonObject } from "../../../shared/core/json.ts";
import {
  readAmount,
  readFlag,
  readId,
  readList,
  readObject,
  readText,
  readWord,
} from "../../../shared/core/readers.ts";
import type { Widget } from "../../widgets/Widget.ts";

/**
 * The dates of a widget, and those that it compares them with, as the server sent them. Whatever the
 * client does not know of it goes back unchanged.
 */
export type DateSetup = JsonObject;

export type RangeName = "thisSetup" | "lastSetup";

/** Something to choose from. Its key goes back in the form in which it came. */
export interface DateOption {
  readonly key: string | number;
  readonly value: string;
}

/** One of the periods that a company has defined itself. */
export interface PeriodDate {
  readonly date: string;
  readonly dateString: string;
  readonly periodYear: number;
}

/** All that there is to choose from for one date setup. */
export interface DateSetupLists {
  readonly resolutions?: readonly DateOption[];
  readonly thisDateRangePreConfiguredSetups?: readonly DateOption[];
  readonly lastDateRangePreConfiguredSetups?: readonly DateOption[];
  readonly dates?: readonly PeriodDate[];
}

interface SetupRange {
  readonly selectedPreset?: Partial<DateOption>;
  readonly startDate?: string;
  readonly endDate?: string;
  readonly startPeriodIndex?: number;
  readonly endPeriodIndex?: number;
  readonly mostRecentComplete?: boolean;
  readonly comparison?: string;
}

/** What the dialog reads of a setup. */
interface KnownSetup {
  readonly resolution?: string;
  readonly weekEnding?: string;
  readonly customName?: string;
  readonly thisSetup?: { readonly range: SetupRange };
  readonly lastSetup?: { readonly range: SetupRange };
}

const readOption = readObject<DateOption>({ key: readId, value: readWord }, "key", "value");

export const readLists = readObject<DateSetupLists>({
  resolutions: readList(readOption),
  thisDateRangePreConfiguredSetups: readList(readOption),
  lastDateRangePreConfiguredSetups: readList(readOption),
  dates: readList(
    readObject<PeriodDate>(
      { date: readText, dateString: readWord, periodYear: readAmount },
      "date",
      "dateString",
      "periodYear",
    ),
  ),
});

const readRange = readObject<{ readonly range: SetupRange }>(
  {
    range: readObject<SetupRange>(
      {
        selectedPreset: readObject<Partial<DateOption>>({ key: readId, value: readWord }, "key"),
        startDate: readText,
        endDate: readText,
        startPeriodIndex: readAmount,
        endPeriodIndex: readAmount,
        mostRecentComplete: readFlag,
        comparison: readText,
      },
      // A range without a preset is none.
      "selectedPreset",
    ),
  },
  "range",
);

export const readSetup = readObject<KnownSetup>({
  resolution: readWord,
  weekEnding: readText,
  customName: readWord,
  thisSetup: readRange,
  lastSetup: readRange,
});

/** The setup with something changed in one of its ranges. */
export function editRange(setup: DateSetup, name: RangeName, change: JsonObject): DateSetup {
  const { range, ...others } = (setup[name] ?? {}) as { readonly range?: JsonObject };
  return { ...setup, [name]: { ...others, range: { ...range, ...change } } };
}

/**
 * By the key of a resolution, be that a text or a number. The keys of all others name tables of
 * periods.
 */
export const RESOLUTIONS = { day: "-1", week: "-2", month: "-3", notOffered: "-4" } as const;

/** Setups name some options by texts, whatever their keys came as. */
export function findOption(
  options: readonly DateOption[],
  key: string | number | undefined,
): DateOption | undefined {
  return options.find((option) => String(option.key) === String(key));
}

interface SetupLabel {
  readonly label?: string;
  readonly origDateSetupIndex?: number;
}

const readLabelObject = readObject<SetupLabel>({
  label: readWord,
  origDateSetupIndex: readAmount,
});

/** A date setup as others show it: its short name, and the number by which the server knows it. */
export interface ListedSetup {
  readonly label: string;
  readonly index: number;
}

export function listDateSetups({ context }: Widget): readonly ListedSetup[] {
  const labels = Array.isArray(context?.dateSetupLabels) ? context.dateSetupLabels : [];
  return labels.map((given, position) => {
    const { label = "", origDateSetupIndex = position }: SetupLabel = readLabelObject(given) ?? {
      label: readWord(given) ?? "",
    };
    return { label, index: origDateSetupIndex };
  });
}
