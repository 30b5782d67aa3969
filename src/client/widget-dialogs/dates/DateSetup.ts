import type { JsonObject } from "../../../shared/core/json.ts";
import {
  readBoolean,
  readId,
  readList,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import type { Widget } from "../../widgets/Widget.ts";

/**
 * The dates of a widget, and those to which it compares them, as the server has sent them. The client sends
 * back unchanged what it doesn't know.
 */
export type DateSetup = JsonObject;

export type RangeName = "thisSetup" | "lastSetup";

/** An option that the user can choose. Its key must be sent back as the same type, text or number. */
export interface DateOption {
  readonly key: string | number;
  readonly value: string;
}

/** A period that the company has defined, such as a quarter. */
export interface PeriodDate {
  readonly date: string;
  readonly dateString: string;
  readonly periodYear: number;
}

/** What the user can choose in a date setup. */
export interface DateSetupOptions {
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

/** The fields of a date setup that the dialog uses. */
interface DateSetupFields {
  readonly resolution?: string;
  readonly weekEnding?: string;
  readonly customName?: string;
  readonly thisSetup?: { readonly range: SetupRange };
  readonly lastSetup?: { readonly range: SetupRange };
}

const readOption = readObject<DateOption>({ key: readId, value: readTextOrNumber }, "key", "value");

export const readDateSetupOptions = readObject<DateSetupOptions>({
  resolutions: readList(readOption),
  thisDateRangePreConfiguredSetups: readList(readOption),
  lastDateRangePreConfiguredSetups: readList(readOption),
  dates: readList(
    readObject<PeriodDate>(
      { date: readText, dateString: readTextOrNumber, periodYear: readNumber },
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
        selectedPreset: readObject<Partial<DateOption>>(
          { key: readId, value: readTextOrNumber },
          "key",
        ),
        startDate: readText,
        endDate: readText,
        startPeriodIndex: readNumber,
        endPeriodIndex: readNumber,
        mostRecentComplete: readBoolean,
        comparison: readText,
      },
      // If this field is missing, the whole range counts as missing.
      "selectedPreset",
    ),
  },
  "range",
);

export const readDateSetup = readObject<DateSetupFields>({
  resolution: readTextOrNumber,
  weekEnding: readText,
  customName: readTextOrNumber,
  thisSetup: readRange,
  lastSetup: readRange,
});

export function withChangedRange(
  setup: DateSetup,
  rangeName: RangeName,
  change: JsonObject,
): DateSetup {
  const { range, ...others } = (setup[rangeName] ?? {}) as { readonly range?: JsonObject };
  return { ...setup, [rangeName]: { ...others, range: { ...range, ...change } } };
}

/**
 * The server's keys for the units in which users pick dates. All other keys stand for periods that the
 * company has defined, such as quarters.
 */
export const DATE_UNIT_KEYS = { day: "-1", week: "-2", month: "-3", notOffered: "-4" } as const;

/**
 * Finds the option with this key. Compares texts, because a date setup can contain a key as a text, and the
 * option has it as a number.
 */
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

const readSetupLabel = readObject<SetupLabel>({
  label: readTextOrNumber,
  origDateSetupIndex: readNumber,
});

/** The name of a date setup in a list, and the index by which the server identifies it. */
export interface ListedSetup {
  readonly label: string;
  readonly index: number;
}

export function listDateSetups({ context }: Widget): readonly ListedSetup[] {
  const labels = Array.isArray(context?.dateSetupLabels) ? context.dateSetupLabels : [];
  return labels.map((labelData, position) => {
    const { label = "", origDateSetupIndex = position }: SetupLabel = readSetupLabel(labelData) ?? {
      label: readTextOrNumber(labelData) ?? "",
    };
    return { label, index: origDateSetupIndex };
  });
}
