import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useRef, useState } from "react";
import { SpriteIcon } from "../SpriteIcon.tsx";
import type { DashboardEntry, Viewer } from "../Viewer.ts";
import "./dashboard-picker.css";

const MAX_ENTRIES = 50;

/** The name of the open dashboard. A click on it opens the list of all dashboards. */
export const DashboardPicker = observer(function DashboardPicker({ viewer }: { viewer: Viewer }) {
  const popover = useRef<HTMLDivElement>(null);
  const [search, setSearch] = useState("");
  const { dashboard, dashboardEntries } = viewer;
  const searchText = search.trim().toLowerCase();
  const matching = dashboardEntries.filter(({ name }) => name.toLowerCase().includes(searchText));
  const open = ({ id }: DashboardEntry) => {
    popover.current?.hidePopover();
    void viewer.openDashboard(id);
  };
  const openFirst = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || !matching[0]) return;
    // The focus returns to the title of the dashboard. Otherwise, the same key press would click the title.
    event.preventDefault();
    open(matching[0]);
  };
  return (
    <>
      <button type="button" className="viewer-title" popoverTarget="viewer-dashboards">
        <span>{dashboard?.name ?? "Dashboards"}</span>
        <SpriteIcon name="down_arrow_icon" />
      </button>
      <div
        ref={popover}
        id="viewer-dashboards"
        className="viewer-picker"
        popover="auto"
        onToggle={({ newState }) => newState === "open" && setSearch("")}
      >
        <input
          // React doesn't write `autofocus` into the page, but the browser needs it to focus the field when
          // the list opens.
          ref={(field) => field?.setAttribute("autofocus", "")}
          type="search"
          aria-label="Search dashboards"
          placeholder="Search dashboards"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
          onKeyDown={openFirst}
        />
        <ul>
          {matching.slice(0, MAX_ENTRIES).map((entry) => (
            <li key={entry.id}>
              <button
                type="button"
                aria-current={entry.id === dashboard?.id || undefined}
                onClick={() => open(entry)}
              >
                <span>{entry.name}</span>
                <small>{entry.folder}</small>
              </button>
            </li>
          ))}
        </ul>
        {matching.length === 0 && <p>No dashboard has this name.</p>}
        {matching.length > MAX_ENTRIES && (
          <p>{matching.length - MAX_ENTRIES} more. Search to see them.</p>
        )}
      </div>
    </>
  );
});
