import { useEffect, useState } from "react";
import { EmbeddedView } from "../EmbeddedView.tsx";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/** The part of the window that is not the view's. */
const FRAME_HEIGHT = 260;
const heightOfView = () => Math.max(160, innerHeight - FRAME_HEIGHT);

/** Parts of another dashboard for the open one. The view in it does the work, once it is told to. */
export function ImportDialog({ window, viewer }: HostDialogProps) {
  const sources = viewer.entries.filter(({ id }) => id !== viewer.dashboard?.id);
  // The view may still be loading when somebody turns to another one.
  const [sourceId, setSourceId] = useState(sources[0]?.id);
  const [attempt, setAttempt] = useState(makeAttempt);
  const [isWaiting, setWaiting] = useState(false);
  const [message, setMessage] = useState<string>();
  useEffect(() => {
    const resize = () => GlobalEvents?.fireEvent("viewportresized", heightOfView());
    addEventListener("resize", resize);
    return () => removeEventListener("resize", resize);
  }, []);
  useEffect(() => {
    if (!isWaiting) return;
    let failure: string | undefined;
    const fail = ({ msg }: { msg: string }) => {
      failure = msg;
      // Widgets behind the window report theirs as well. That of an import comes with its end.
      queueMicrotask(() => {
        failure = undefined;
      });
    };
    const finish = () => {
      if (failure === undefined) return window.close();
      // What was chosen can be tried again.
      setMessage(failure);
      setWaiting(false);
      setAttempt(makeAttempt());
    };
    GlobalEvents?.on("error", fail);
    GlobalEvents?.on("importdashboardfinished", finish);
    attempt.start();
    return () => {
      GlobalEvents?.un("error", fail);
      GlobalEvents?.un("importdashboardfinished", finish);
    };
  }, [window, isWaiting, attempt]);
  const turnTo = (id: string) => {
    setSourceId(id);
    setMessage(undefined);
    GlobalEvents?.fireEvent("dashboardimportchanged", id);
  };
  const start = () => {
    setWaiting(true);
    setMessage(undefined);
  };
  return (
    <PlainWindow
      title="Import from Dashboard"
      window={window}
      applyText="Import"
      isDisabled={isWaiting || !sourceId}
      staysOpen
      onApply={start}
    >
      <label className="viewer-field">
        Dashboard
        <select
          disabled={isWaiting}
          value={sourceId}
          onChange={({ target }) => turnTo(target.value)}
        >
          {sources.map(({ id, name, folder }) => (
            <option key={id} value={id}>
              {`${name} (${folder})`}
            </option>
          ))}
        </select>
      </label>
      {sourceId && (
        <EmbeddedView
          name="dialogs.ImportFromDashboardDialog"
          properties={{
            dashboardId: sourceId,
            dialogHeight: heightOfView(),
            handlerPromise: attempt.promise,
          }}
          viewer={viewer}
        />
      )}
      {message && (
        <p className="viewer-window-failure" role="alert">
          {message}
        </p>
      )}
    </PlainWindow>
  );
}

/** The view waits for the promise, and sends what was chosen. */
function makeAttempt() {
  let start = () => {};
  const promise = new Promise<void>((resolve) => {
    start = resolve;
  });
  return { promise, start };
}
