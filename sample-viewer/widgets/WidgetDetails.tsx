import { toList, toObject } from "../../src/shared/core/json.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import { SpriteIcon } from "../SpriteIcon.tsx";
import { FilterNames } from "./FilterNames.tsx";
import { useRecord } from "./useRecord.ts";

type Props = { widget: ViewerWidget; dashboard: Dashboard };

/**
 * Shows the filters and dates of a widget, and the members that the user has drilled into. Its buttons drill
 * further down and back up.
 */
export function WidgetDetails({ widget, dashboard }: Props) {
  const { record, id } = widget;
  useRecord(record);
  useRecord(dashboard.record);
  const read = (path: string) => record.getPath(path);
  const update = (fields: object) =>
    void dashboard.sendAction({ ...fields, widgetId: id, action: "updateWidgetContext" });
  const name = read("selectedMember.name");
  const goDown = () =>
    update({
      hostCode: read("selectedMember.hostCode"),
      focusPath: JSON.stringify(record.get("selectedPath")),
    });
  const steps = toList(record.get("filters"))
    .map(toObject)
    .filter(({ isDownlevelItem }) => isDownlevelItem === true);
  return (
    <div className="viewer-way">
      {/* Grids show their filters in their own headers. */}
      {!widget.isGrid && widget.datesText && (
        <span className="viewer-dates">
          <span>{widget.datesText}</span>
        </span>
      )}
      <FilterNames filters={record.get("filters")} excluded={dashboard.record.get("filterList")} />
      {steps.length > 0 && (
        <span className="viewer-way-steps">
          {steps.map(({ displayText }) => displayText).join(" › ")}
        </span>
      )}
      {typeof name === "string" && <span>{name}</span>}
      {typeof name === "string" && read("context.isDrillDownAllowed") === true && (
        <button type="button" aria-label={`Into ${name}`} title={`Into ${name}`} onClick={goDown}>
          <SpriteIcon name="downlevel_icon" />
        </button>
      )}
      {read("context.isDrillUpAllowed") === true && (
        <button type="button" aria-label="Up" title="Up" onClick={() => update({ uplevel: true })}>
          <SpriteIcon name="uplevel_icon" />
        </button>
      )}
    </div>
  );
}
