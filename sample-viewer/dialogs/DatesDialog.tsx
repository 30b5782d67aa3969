import { useState } from "react";
import { toList } from "../../src/shared/core/json.ts";
import { findDialogWidget } from "./findDialogWidget.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/** Changes the dates of a widget or, without a widget, of the whole dashboard. */
export function DatesDialog({ window, viewer, configuration }: HostDialogProps) {
  const { dashboard } = viewer;
  const widget = findDialogWidget(dashboard, configuration);
  const all = toList<string>(dashboard?.record.getPath("dateFilter.dateFilter.dates"));
  // The first option stands for each widget's own dates, so only the whole dashboard has it.
  const choices = widget ? all.slice(1) : all;
  const [date, setDate] = useState(
    widget ? undefined : dashboard?.record.getPath("dateFilter.value"),
  );
  const apply = () => {
    const path = widget ? ["widgets", String(widget.id), "dates"] : ["filters"];
    void dashboard?.requestChange(dashboard.getRequestPath(...path), { date }, widget);
  };
  return (
    <PlainWindow
      title={`Dates: ${widget?.title ?? dashboard?.name}`}
      window={window}
      isDisabled={date === undefined}
      onApply={apply}
    >
      <ul className="viewer-choices">
        {choices.map((choice) => (
          <li key={choice}>
            <label>
              <input
                type="radio"
                name="date"
                checked={choice === date}
                onChange={() => setDate(choice)}
              />
              {choice}
            </label>
          </li>
        ))}
      </ul>
      {widget?.datesText && <p className="viewer-hint">Now {widget.datesText}</p>}
    </PlainWindow>
  );
}
