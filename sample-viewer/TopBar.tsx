import { observer } from "mobx-react-lite";
import logo from "../src/shared/ui/orvane.svg";
import { DashboardPicker } from "./dashboard/DashboardPicker.tsx";
import type { ViewerRecord } from "./dashboard/ViewerRecord.ts";
import { SpriteIcon } from "./SpriteIcon.tsx";
import type { Viewer } from "./Viewer.ts";
import { FilterNames } from "./widgets/FilterNames.tsx";
import { useRecord } from "./widgets/useRecord.ts";

/** The dates and filters of the whole dashboard. */
function DatesAndFilters({ record }: { record: ViewerRecord }) {
  useRecord(record);
  const dates = record.getPath("dateFilter.value");
  return (
    <>
      {typeof dates === "string" && (
        <span className="viewer-fact">
          Dates <b>{dates}</b>
        </span>
      )}
      <FilterNames filters={record.get("filterList")} />
    </>
  );
}

type Props = { viewer: Viewer; isBlocked: boolean };

export const TopBar = observer(function TopBar({ viewer, isBlocked }: Props) {
  const { session, dashboard, isEditing, setEditing, quickActions } = viewer;
  const userName = session.get("userName");
  return (
    <header className="viewer-bar" inert={isBlocked}>
      <img className="viewer-logo" src={logo} alt="Orvane" />
      <DashboardPicker viewer={viewer} />
      {dashboard && <DatesAndFilters record={dashboard.record} />}
      <span className="viewer-spacer" />
      {dashboard && (
        <button type="button" className="viewer-quick" onClick={() => quickActions.open()}>
          Quick Actions <kbd>Ctrl K</kbd>
        </button>
      )}
      {isEditing && (
        <span className="viewer-fact">What you set in widgets lasts until a reload</span>
      )}
      <fieldset className="viewer-modes" aria-label="Mode">
        <button type="button" aria-pressed={!isEditing} onClick={() => setEditing(false)}>
          View
        </button>
        <button type="button" aria-pressed={isEditing} onClick={() => setEditing(true)}>
          Edit
        </button>
      </fieldset>
      {typeof userName === "string" && (
        <a className="viewer-user" href="./Logout" title={`Sign ${userName} out`}>
          <SpriteIcon name="logout_icon" />
          <span>{userName}</span>
        </a>
      )}
    </header>
  );
});
