import { type Day, readDay, toServerDate } from "../../../shared/core/days.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { withoutEmptyFields } from "./listWidgetSettings.ts";
import { readTooltipData } from "./tooltipData.ts";

const DATE_NAMES = ["date1", "date2", "date3", "date4"] as const;
type DateName = (typeof DATE_NAMES)[number];
type Dates = { readonly [Name in DateName]: Day };

const LABELS = {
  date1: "DATE_THIS_BEGIN",
  date2: "DATE_THIS_END",
  date3: "DATE_LAST_BEGIN",
  date4: "DATE_LAST_END",
} as const satisfies { readonly [Name in DateName]: keyof Texts };

/**
 * The page on which the user changes the dates of a widget, on servers without the feature `newDateSetup`.
 */
export class DateForm implements PanelPage {
  readonly #dashboard: Dashboard;
  readonly #widget: Widget;
  readonly name = "dateForm";
  readonly changesOnBack = "apply";
  readonly #originalDates: Dates;
  /** The dates that the user has entered, as texts such as "2026-03-02". Empty if a date is missing. */
  dates: Dates;

  constructor(dashboard: Dashboard, widget: Widget) {
    this.#dashboard = dashboard;
    this.#widget = widget;
    const [currentRange, previousRange] = readTooltipData(widget.tooltipData)?.dateRanges ?? [];
    const serverDates = [
      currentRange?.startDate,
      currentRange?.endDate,
      previousRange?.startDate,
      previousRange?.endDate,
    ];
    const [date1 = "", date2 = "", date3 = "", date4 = ""] = serverDates.map(readDay);
    this.#originalDates = { date1, date2, date3, date4 };
    this.dates = this.#originalDates;
    observeFields(this);
  }

  /**
   * The fields for the start and end of two date ranges. Leaves out the second range if the widget doesn't
   * compare dates.
   */
  get fields(): readonly { name: DateName; label: keyof Texts }[] {
    const fields = DATE_NAMES.map((name) => ({
      name,
      label: LABELS[name],
      value: this.#originalDates[name],
    }));
    return withoutEmptyFields(fields);
  }

  get isChanged(): boolean {
    return DATE_NAMES.some((name) => this.dates[name] !== this.#originalDates[name]);
  }

  setDate(name: DateName, value: string): void {
    this.dates = { ...this.dates, [name]: value };
  }

  apply(): Promise<boolean> {
    const { date1, date2, date3, date4 } = this.dates;
    const parameters = {
      thisDateRange: toServerRange(date1, date2),
      ...(date3 && date4 && { lastDateRange: toServerRange(date3, date4) }),
    };
    return this.#dashboard.update(this.#widget, { parameters });
  }
}

/** The user may enter the two dates in any order. */
function toServerRange(begin: string, end: string) {
  const [first, last] = end && end < begin ? [end, begin] : [begin, end];
  return { item1: toServerDate(first), item2: toServerDate(last) };
}
