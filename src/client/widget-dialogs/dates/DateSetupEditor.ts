import { type Day, readDay, toServerDate } from "../../../shared/core/days.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { type DateFormats, formatDay } from "../../../shared/text/dateFormats.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import { ListPicker, type PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import type { Panel } from "../../../shared/ui/panel/Panel.ts";
import {
  DATE_UNIT_KEYS,
  type DateOption,
  type DateSetup,
  type DateSetupOptions,
  findOption,
  type PeriodDate,
  type RangeName,
  readDateSetup,
  withChangedRange,
} from "./DateSetup.ts";
import { DayPicker } from "./DayPicker.ts";
import { PeriodPicker } from "./PeriodPicker.ts";

interface EditorContext {
  readonly panel: Panel;
  readonly texts: Texts;
  readonly formats: DateFormats;
  readonly sendEdit: (updateAction: string, edited: DateSetup) => Promise<void>;
}

/** A field of a date setup. A tap on it opens a page on which the user chooses its value. */
export interface DateSetupField {
  readonly name: string;
  readonly label: string;
  readonly value: string;
  readonly open: () => void;
}

/** The fields for a range of dates. The user chooses a preset such as "Yesterday", or a start and an end. */
export interface DateRangeFields {
  readonly preset: DateSetupField;
  readonly start: DateSetupField;
  readonly end: DateSetupField;
}

const DAY_UNITS = new Map<unknown, "day" | "week" | "month">([
  [DATE_UNIT_KEYS.day, "day"],
  [DATE_UNIT_KEYS.week, "week"],
  [DATE_UNIT_KEYS.month, "month"],
]);

/** The fields with which the user edits one date setup. */
export class DateSetupEditor {
  readonly #context: EditorContext;
  readonly #setup: DateSetup;
  readonly #fields: NonNullable<ReturnType<typeof readDateSetup>>;
  readonly #options: DateSetupOptions;

  constructor(setup: DateSetup, options: DateSetupOptions, context: EditorContext) {
    this.#context = context;
    this.#setup = setup;
    this.#fields = readDateSetup(setup) ?? {};
    this.#options = options;
  }

  get customName(): string {
    return this.#fields.customName ?? "";
  }

  /** The name that the user has given to the date setup, or its dates, such as "12/01/2026 - 12/20/2026". */
  get title(): string {
    const { start, end } = this.currentRange ?? {};
    return this.customName || `${start?.value ?? ""} - ${end?.value ?? ""}`;
  }

  get dateUnitField(): DateSetupField {
    const { resolutions = [] } = this.#options;
    const offered = resolutions.filter(({ key }) => String(key) !== DATE_UNIT_KEYS.notOffered);
    return this.#createListField({
      name: "resolutionField",
      label: this.#context.texts.IDS_ST_RESOLUTION_R,
      options: offered,
      chosen: findOption(resolutions, this.#fields.resolution),
      choose: ({ key }) => this.#sendSetupEdit("resolution", { resolution: key }),
    });
  }

  /**
   * The field for the last day of the week. Undefined if the user picks months, or other periods that don't
   * consist of weeks.
   */
  get weekEndingField(): DateSetupField | undefined {
    const { texts } = this.#context;
    const { resolution, weekEnding = "" } = this.#fields;
    if (resolution !== DATE_UNIT_KEYS.day && resolution !== DATE_UNIT_KEYS.week) return undefined;
    const options = [
      { key: "sunday", value: texts.SUNDAY },
      { key: "monday", value: texts.MONDAY },
      { key: "tuesday", value: texts.TUESDAY },
      { key: "wednesday", value: texts.WEDNESDAY },
      { key: "thursday", value: texts.THURSDAY },
      { key: "friday", value: texts.FRIDAY },
      { key: "saturday", value: texts.SATURDAY },
    ];
    return this.#createListField({
      name: "weekEndingField",
      label: texts.IDS_WEEK_ENDING,
      options,
      chosen: findOption(options, weekEnding.toLowerCase()),
      choose: ({ key }) => this.#sendSetupEdit("weekEnding", { weekEnding: key }),
    });
  }

  get currentRange(): DateRangeFields | undefined {
    const { thisDateRangePreConfiguredSetups: presets = [] } = this.#options;
    return this.#createRangeFields("thisSetup", this.#context.texts.THIS, "thisPill", presets);
  }

  get comparedRange(): DateRangeFields | undefined {
    const { lastDateRangePreConfiguredSetups: presets = [] } = this.#options;
    return this.#createRangeFields("lastSetup", this.#context.texts.LAST, "lastPill", presets);
  }

  get usesLatestCompletePeriod(): boolean {
    return this.#fields.thisSetup?.range.mostRecentComplete === true;
  }

  /**
   * The field that determines whether the last period is compared as a whole, or only up to the same day.
   * Undefined for complete periods, which are always compared as a whole.
   */
  get comparisonField(): DateSetupField | undefined {
    const { texts } = this.#context;
    const { lastSetup } = this.#fields;
    if (!lastSetup || this.usesLatestCompletePeriod) return undefined;
    const options = [
      { key: "matchingTimeFrames", value: texts.DATE_DIALOG_MATCHING_TIME_FRAMES },
      { key: "completeLastPeriod", value: texts.DATE_DIALOG_COMPLETE_LAST_PERIOD },
    ];
    return this.#createListField({
      name: "comparisonField",
      label: texts.COMPARISON,
      options,
      chosen: findOption(options, lastSetup.range.comparison),
      choose: ({ key }) =>
        this.#sendRangeEdit("lastTimeComparison", "lastSetup", { comparison: key }),
    });
  }

  readonly setUsesLatestCompletePeriod = (mostRecentComplete: boolean): void => {
    this.#sendRangeEdit("mostRecentComplete", "thisSetup", { mostRecentComplete });
  };

  readonly rename = (customName: string): Promise<void> =>
    this.#sendSetupEdit("customName", { customName });

  readonly addComparedRange = (): void => void this.#sendSetupEdit("addRange");

  readonly removeComparedRange = (): void => void this.#sendSetupEdit("deleteRange");

  #createRangeFields(
    name: RangeName,
    label: string,
    updateAction: string,
    presets: readonly DateOption[],
  ): DateRangeFields | undefined {
    const preset = this.#fields[name]?.range.selectedPreset;
    if (!preset) return undefined;
    const { key = "", value = "" } = preset;
    const selectedPreset = findOption(presets, key) ?? { key, value };
    return {
      preset: this.#createListField({
        name: "date-pill-picker",
        label,
        options: presets,
        chosen: selectedPreset,
        choose: (chosen) => this.#sendRangeEdit(updateAction, name, { selectedPreset: chosen }),
      }),
      start: this.#createDateField(name, false),
      end: this.#createDateField(name, true),
    };
  }

  #createDateField(name: RangeName, isEnd: boolean): DateSetupField {
    const { formats, panel, texts } = this.#context;
    const { resolution, weekEnding = "", [name]: setup } = this.#fields;
    const { startDate, endDate, startPeriodIndex, endPeriodIndex } = setup?.range ?? {};
    const field = isEnd ? "endDate" : "startDate";
    const label = isEnd ? texts.DATE_DIALOG_END : texts.DATE_DIALOG_START;
    const choose = (date: string) => {
      panel.showPreviousPage();
      const updateAction = name === "lastSetup" ? "lastRange" : "thisRange";
      this.#sendRangeEdit(updateAction, name, { [field]: date });
    };

    const unit = DAY_UNITS.get(resolution);
    if (!unit) {
      const { dates = [] } = this.#options;
      const periodIndex = isEnd ? endPeriodIndex : startPeriodIndex;
      const open = () =>
        panel.openPage(new PeriodPicker({ label, dates, periodIndex, onDone: choose }));
      return { name: field, label, value: periodLabel(dates, periodIndex), open };
    }
    const format = unit === "month" ? formats.yearMonth : formats.yearMonthDay;
    const value = readDay(isEnd ? endDate : startDate);
    const onDone = (day: Day) => choose(toServerDate(day));
    const settings = { label, texts, value, unit, weekEnding, isEnd, format, onDone };
    const open = () => panel.openPage(new DayPicker(settings));
    return { name: field, label, value: formatDay(value, format), open };
  }

  #createListField(field: {
    readonly name: string;
    readonly label: string;
    readonly options: readonly DateOption[];
    readonly chosen: DateOption | undefined;
    readonly choose: (option: DateOption) => void;
  }): DateSetupField {
    const { name, label, options, chosen, choose } = field;
    const data: PickerOption[] = options.map(({ key, value }) => ({
      text: value,
      value: String(key),
    }));
    const open = () => {
      const initialSelection = chosen && String(chosen.key);
      const picker = new ListPicker(this.#context.panel, {
        name,
        label,
        options: data,
        initialSelection,
      });
      picker.events.on("pickeritemselected", (option) => {
        const found = options.find(({ key }) => String(key) === option.value);
        if (found) choose(found);
      });
      picker.openList();
    };
    return { name, label, value: chosen?.value ?? "", open };
  }

  #sendRangeEdit(updateAction: string, name: RangeName, change: JsonObject): void {
    void this.#context.sendEdit(updateAction, withChangedRange(this.#setup, name, change));
  }

  #sendSetupEdit(updateAction: string, change: JsonObject = {}): Promise<void> {
    return this.#context.sendEdit(updateAction, { ...this.#setup, ...change });
  }
}

/**
 * Returns the name of a period. Adds the year if a period of another year has the same name, because some
 * servers send names without the year (strict: `leaveOutYear`).
 */
function periodLabel(dates: readonly PeriodDate[], index = -1): string {
  const period = dates[index];
  if (!period) return "";
  const { dateString, periodYear } = period;
  const isInOtherYears = dates.some(
    (other) => other.dateString === dateString && other.periodYear !== periodYear,
  );
  return isInOtherYears ? `${dateString} ${periodYear}` : dateString;
}
