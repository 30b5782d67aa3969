import { useState } from "react";
import type { ServerConnection } from "../ServerConnection.ts";

/**
 * Returns a function that does the work of a window, such as saving, and the state of this work. Until it has
 * succeeded, the window stays open, so that the user can try again. `work` can return an error message.
 */
export function useSubmission(server: ServerConnection) {
  const [isWaiting, setWaiting] = useState(false);
  const [message, setMessage] = useState<string>();
  const submit = async (work: () => Promise<string | undefined>): Promise<void> => {
    setWaiting(true);
    setMessage(undefined);
    try {
      setMessage(await work());
    } catch (failure) {
      setMessage(server.handleFailure(Object(failure)));
    }
    setWaiting(false);
  };
  return { isWaiting, message, submit };
}
