import { type MouseEvent, useEffect, useState } from "react";
import { EmbeddedView } from "../EmbeddedView.tsx";
import type { DashboardEntry } from "../Viewer.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";
import { useImport } from "./useImport.ts";

/** The list shows at most this many dashboards. Users can search for the others. */
const MOST_SOURCES = 100;
/** The height of the window without the view, in pixels. */
const FRAME_HEIGHT = 260;
const heightOfView = () => Math.max(160, innerHeight - FRAME_HEIGHT);

/**
 * Copies parts of another dashboard into the open one. The view in the window does this when the user
 * confirms.
 */
export function ImportDialog({ window, viewer }: HostDialogProps) {
  const sources = viewer.entries.filter(({ id }) => id !== viewer.dashboard?.id);
  // The view gets this id as a property and in an event, because it misses events while it is loading.
  const [sourceId, setSourceId] = useState(sources[0]?.id);
  const [search, setSearch] = useState("");
  const wanted = search.trim().toLowerCase();
  const isFound = ({ name }: DashboardEntry) => name.toLowerCase().includes(wanted);
  const found = sources.filter(isFound).slice(0, MOST_SOURCES);
  // During a search, the selected dashboard stays in the list.
  const offered = sources.filter((source) => source.id === sourceId || found.includes(source));
  // Only the embedded view knows what the user has selected. The page counts the clicks, to notice that there
  // is unfinished work.
  const [choices, setChoices] = useState(0);
  const noteChoice = ({ target }: MouseEvent) => {
    const isChoice = target instanceof Element && target.closest("input, [aria-pressed]");
    if (isChoice) setChoices((count) => count + 1);
  };
  const { events } = viewer;
  const { promise, isWaiting, message, start, forget } = useImport(viewer, window.close);
  useEffect(() => {
    const resize = () => events.fireEvent("viewportresized", heightOfView());
    addEventListener("resize", resize);
    return () => removeEventListener("resize", resize);
  }, [events]);
  const { createView, states, dialogs } = EmbeddedViews;
  const turnTo = (id: string) => {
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
      draft={choices}
    >
      {sources.length > MOST_SOURCES && (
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
          onChange={({ target }) => turnTo(target.value)}
        >
          {offered.map(({ id, name, folder }) => (
            <option key={id} value={id}>
              {`${name} (${folder})`}
            </option>
          ))}
        </select>
      </label>
      {sourceId && (
        <div onClickCapture={noteChoice}>
          <EmbeddedView
            view={createView(
              states.ImportState,
              { dashboardId: sourceId, dialogHeight: heightOfView() },
              createView(dialogs.ImportFromDashboardDialog, { handlerPromise: promise }),
            )}
            viewer={viewer}
          />
        </div>
      )}
    </PlainWindow>
  );
}
