import { useState } from "react";
import type { Server } from "../Server.ts";

/**
 * Does the work of a window. The window stays open until then, so that the user can try again after a
 * failure. The work can also return an error message.
 */
export function useSubmission(server: Server) {
  const [isWaiting, setWaiting] = useState(false);
  const [message, setMessage] = useState<string>();
  const submit = async (work: () => Promise<string | undefined>): Promise<void> => {
    setWaiting(true);
    setMessage(undefined);
    try {
      setMessage(await work());
    } catch (failure) {
      setMessage(server.explain(Object(failure)));
    }
    setWaiting(false);
  };
  return { isWaiting, message, submit };
}
