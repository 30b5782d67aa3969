import { useState } from "react";
import { toObject } from "../../src/shared/core/json.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { ViewerRecord } from "../dashboard/ViewerRecord.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/** The dates of one widget or, without a widget, of the whole dashboard. */
export function DatesDialog({ window, viewer, configuration }: HostDialogProps) {
  const { dashboard } = viewer;
  const { widgetRecord: record } = configuration;
  const widget =
    record instanceof ViewerRecord ? dashboard?.findWidget(record.get("id")) : undefined;
  const all = listDates(dashboard);
  // The first leaves the choice to each widget.
  const choices = widget ? all.slice(1) : all;
  const [date, setDate] = useState(
    widget ? undefined : dashboard?.record.getPath("dateFilter.value"),
  );
  const apply = () => {
    const path = widget ? ["widgets", String(widget.id), "dates"] : ["filters"];
    void dashboard?.change(dashboard.pathTo(...path), { date }, widget);
  };
  return (
    <PlainWindow
      title={`Dates: ${widget?.title ?? dashboard?.name}`}
      window={window}
      isDisabled={date === undefined}
      onApply={apply}
    >
      <DateChoices choices={choices} chosen={date} onChoose={setDate} />
    </PlainWindow>
  );
}

/** The dates of what a view is about, which gets them back. */
export function DateSetupDialog({ window, viewer, configuration }: HostDialogProps) {
  const [name, setName] = useState(toObject(configuration.dateSetup).name);
  const { setDynamicDateSetup: report } = toObject(configuration.filterUpdateProxy);
  const apply = () => void (typeof report === "function" && report({ name }));
  return (
    <PlainWindow title="Dates" window={window} isDisabled={name === undefined} onApply={apply}>
      <DateChoices
        choices={listDates(viewer.dashboard).slice(1)}
        chosen={name}
        onChoose={setName}
      />
    </PlainWindow>
  );
}

function listDates(dashboard: Dashboard | undefined): readonly string[] {
  const dates = dashboard?.record.getPath("dateFilter.dateFilter.dates");
  return Array.isArray(dates) ? dates : [];
}

type ChoicesProps = {
  choices: readonly string[];
  chosen: unknown;
  onChoose: (choice: string) => void;
};

function DateChoices({ choices, chosen, onChoose }: ChoicesProps) {
  return (
    <ul className="viewer-choices">
      {choices.map((choice) => (
        <li key={choice}>
          <label>
            <input
              type="radio"
              name="date"
              checked={choice === chosen}
              onChange={() => onChoose(choice)}
            />
            {choice}
          </label>
        </li>
      ))}
    </ul>
  );
}
