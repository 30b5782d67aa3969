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
  const [first] = sources;
  const [attempt, setAttempt] = useState(makeAttempt);
  const [isWaiting, setWaiting] = useState(false);
  const [message, setMessage] = useState<string>();
  useEffect(() => {
    const resize = () => GlobalEvents?.fireEvent("viewportresized", heightOfView());
    addEventListener("resize", resize);
    return () => removeEventListener("resize", resize);
  }, []);
  useEffect(() => {
    let failure: string | undefined;
    const fail = ({ msg }: { msg: string }) => {
      failure = msg;
    };
    const finish = () => {
      if (failure === undefined) return window.close();
      // What was chosen can be tried again.
      setMessage(failure);
      failure = undefined;
      setWaiting(false);
      setAttempt(makeAttempt());
    };
    GlobalEvents?.on("error", fail);
    GlobalEvents?.on("importdashboardfinished", finish);
    return () => {
      GlobalEvents?.un("error", fail);
      GlobalEvents?.un("importdashboardfinished", finish);
    };
  }, [window]);
  const start = () => {
    setWaiting(true);
    setMessage(undefined);
    attempt.start();
  };
  return (
    <PlainWindow
      title="Import from Dashboard"
      window={window}
      applyText="Import"
      isDisabled={isWaiting || !first}
      staysOpen
      onApply={start}
    >
      <label className="viewer-field">
        Dashboard
        <select
          disabled={isWaiting}
          onChange={({ target }) => GlobalEvents?.fireEvent("dashboardimportchanged", target.value)}
        >
          {sources.map(({ id, name, folder }) => (
            <option key={id} value={id}>
              {`${name} (${folder})`}
            </option>
          ))}
        </select>
      </label>
      {first && (
        <EmbeddedView
          name="dialogs.ImportFromDashboardDialog"
          properties={{
            dashboardId: first.id,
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
