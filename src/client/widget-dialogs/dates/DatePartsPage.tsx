import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { Select } from "../../../shared/ui/fields/Select.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { PanelButtons, PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { DatePart, DatePartsPicker } from "./DatePartsPicker.ts";
import "./date-dialog.css";

/**
 * Lets the user pick the parts of a date, such as day, month and year. Each part is a `select` element, which
 * phones show as a wheel.
 */
export const DatePartsPage = observer(function DatePartsPage(props: { picker: DatePartsPicker }) {
  const { isComplete, label, parts, finishPicking, pickPart } = props.picker;
  const texts = useTexts();
  const labels = {
    day: texts.IDS_PER_DAY,
    month: monthFieldLabel(),
    year: texts.IDS_PER_YEAR,
    period: texts.IDS_PER_PERIOD,
  };
  return (
    <>
      <SimpleHeader title={label} />
      <PanelContent className="date-parts">
        {parts.map(({ name, options, value }) => (
          <Select
            key={name}
            data-item-id={name}
            label={labels[name]}
            options={name === "month" ? withMonthNames(options) : options}
            placeholder=""
            value={value}
            onChange={(picked) => pickPart(name, picked)}
          />
        ))}
      </PanelContent>
      <PanelButtons>
        <Button kind="primary" data-item-id="done" disabled={!isComplete} onPress={finishPicking}>
          {texts.DONE}
        </Button>
      </PanelButtons>
    </>
  );
});

/** The browser knows the names of the months in every language. */
function withMonthNames(options: DatePart["options"]): DatePart["options"] {
  const { lang } = document.documentElement;
  const names = new Intl.DateTimeFormat(lang || undefined, {
    month: "short",
    calendar: "gregory",
    timeZone: "UTC",
  });
  return options.map(({ value }) => ({
    value,
    text: names.format(Date.UTC(2000, Number(value) - 1)),
  }));
}

function monthFieldLabel(): string {
  const lang = document.documentElement.lang || "en";
  const name = new Intl.DisplayNames(lang, { type: "dateTimeField" }).of("month") ?? "";
  return name.charAt(0).toLocaleUpperCase(lang) + name.slice(1);
}
