import { type MouseEvent, useEffect, useState } from "react";
import { EmbeddedView } from "../EmbeddedView.tsx";
import type { DashboardEntry } from "../Viewer.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";
import { useImport } from "./useImport.ts";

/** The list shows at most this many dashboards. Users can search for the others. */
const MAX_SOURCES = 100;
/** The height of the window without the view, in pixels. */
const FRAME_HEIGHT = 260;
const getViewHeight = () => Math.max(160, innerHeight - FRAME_HEIGHT);

/**
 * Copies parts of another dashboard into the open one. The view in the window does this when the user
 * confirms.
 */
export function ImportDialog({ window, viewer }: HostDialogProps) {
  const sources = viewer.dashboardEntries.filter(({ id }) => id !== viewer.dashboard?.id);
  // The view gets this id as a property and in an event, because it misses events while it is loading.
  const [sourceId, setSourceId] = useState(sources[0]?.id);
  const [search, setSearch] = useState("");
  const searchText = search.trim().toLowerCase();
  const isFound = ({ name }: DashboardEntry) => name.toLowerCase().includes(searchText);
  const matching = sources.filter(isFound).slice(0, MAX_SOURCES);
  // During a search, the selected dashboard stays in the list.
  const listed = sources.filter((source) => source.id === sourceId || matching.includes(source));
  // Only the embedded view knows what the user has selected. The page counts the clicks, to notice that there
  // is unfinished work.
  const [clickCount, setClickCount] = useState(0);
  const countClick = ({ target }: MouseEvent) => {
    const isChoice = target instanceof Element && target.closest("input, [aria-pressed]");
    if (isChoice) setClickCount((count) => count + 1);
  };
  const { events } = viewer;
  const { promise, isWaiting, message, start, forget } = useImport(viewer, window.close);
  useEffect(() => {
    const resize = () => events.fireEvent("viewportresized", getViewHeight());
    addEventListener("resize", resize);
    return () => removeEventListener("resize", resize);
  }, [events]);
  const { createView, states, dialogs } = EmbeddedViews;
  const changeSource = (id: string) => {
    setSourceId(id);
    forget();
    events.fireEvent("dashboardimportchanged", id);
  };
  return (
    <PlainWindow
      title="Import from Dashboard"
      window={window}
      message={message}
      applyText="Import"
      isDisabled={isWaiting || !sourceId}
      isConfirmed={isWaiting}
      staysOpen
      onApply={start}
      draft={clickCount}
    >
      {sources.length > MAX_SOURCES && (
        <label className="viewer-field">
          Search
          <input
            type="search"
            disabled={isWaiting}
            value={search}
            onChange={({ target }) => setSearch(target.value)}
          />
        </label>
      )}
      <label className="viewer-field">
        Dashboard
        <select
          disabled={isWaiting}
          value={sourceId}
          onChange={({ target }) => changeSource(target.value)}
        >
          {listed.map(({ id, name, folder }) => (
            <option key={id} value={id}>
              {`${name} (${folder})`}
            </option>
          ))}
        </select>
      </label>
      {sourceId && (
        <div onClickCapture={countClick}>
          <EmbeddedView
            view={createView(
              states.ImportState,
              { dashboardId: sourceId, dialogHeight: getViewHeight() },
              createView(dialogs.ImportFromDashboardDialog, { handlerPromise: promise }),
            )}
            viewer={viewer}
          />
        </div>
      )}
    </PlainWindow>
  );
}
