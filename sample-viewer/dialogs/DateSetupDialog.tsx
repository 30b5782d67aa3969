import { useState } from "react";
import { LATEST_DAY } from "../../sample-server/company/calendar.ts";
import { toList, toObject } from "../../src/shared/core/json.ts";
import { formatDay } from "../../src/shared/text/dateFormats.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

const FIRST_DAY = `${LATEST_DAY.slice(0, 4)}-01-01`;

/** Lets the user choose a range of days, and passes it to the view that has opened the dialog. */
export function DateSetupDialog({ window, configuration }: HostDialogProps) {
  const { dateSetups, filterUpdateProxy } = configuration;
  const [currentSetup] = toList<unknown>(dateSetups).map(toObject);
  const [firstDay, setFirstDay] = useState(String(currentSetup?.firstDay ?? FIRST_DAY));
  const [lastDay, setLastDay] = useState(String(currentSetup?.lastDay ?? LATEST_DAY));
  const apply = () => {
    const { setDynamicDateSetup } = toObject(filterUpdateProxy);
    if (typeof setDynamicDateSetup !== "function") return;
    const name = `${formatDay(firstDay)} - ${formatDay(lastDay)}`;
    setDynamicDateSetup({ name, firstDay, lastDay });
  };
  const isRange = firstDay !== "" && firstDay <= lastDay;
  return (
    <PlainWindow
      title="Date Range"
      window={window}
      draft={[firstDay, lastDay]}
      message={isRange ? undefined : "The last day can't be before the first one."}
      isDisabled={!isRange}
      onApply={apply}
    >
      <label className="viewer-field">
        First day
        <input type="date" value={firstDay} onChange={({ target }) => setFirstDay(target.value)} />
      </label>
      <label className="viewer-field">
        Last day
        <input
          type="date"
          min={firstDay}
          value={lastDay}
          onChange={({ target }) => setLastDay(target.value)}
        />
      </label>
    </PlainWindow>
  );
}
