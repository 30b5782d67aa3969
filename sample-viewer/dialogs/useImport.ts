import { useEffect, useState } from "react";
import type { Viewer } from "../Viewer.ts";

/** Makes the embedded view import what the user has selected, and returns the state of the import. */
export function useImport({ events, messages }: Viewer, onDone: () => void) {
  const [attempt, setAttempt] = useState(makeImportTrigger);
  const [isWaiting, setWaiting] = useState(false);
  const [message, setMessage] = useState<string>();
  useEffect(() => {
    if (!isWaiting) return;
    let failure: string | undefined;
    const fail = ({ msg }: { msg: string }) => {
      failure = msg;
      // Widgets behind the window fire this event, too. The failure belongs to the import if
      // "importdashboardfinished" follows at once.
      queueMicrotask(() => {
        failure = undefined;
      });
    };
    const finish = () => {
      if (failure === undefined) return onDone();
      // The user can try again with the same selection.
      setMessage(failure);
      messages.removeNewest();
      setWaiting(false);
      setAttempt(makeImportTrigger());
    };
    events.on("error", fail);
    events.on("importdashboardfinished", finish);
    attempt.start();
    return () => {
      events.un("error", fail);
      events.un("importdashboardfinished", finish);
    };
  }, [events, messages, onDone, isWaiting, attempt]);
  const clearMessage = () => setMessage(undefined);
  const start = () => {
    setWaiting(true);
    clearMessage();
  };
  return { promise: attempt.promise, isWaiting, message, start, forget: clearMessage };
}

/** The view waits for the promise, and then sends the user's selection. */
function makeImportTrigger() {
  let start = () => {};
  const promise = new Promise<void>((resolve) => {
    start = resolve;
  });
  return { promise, start };
}
