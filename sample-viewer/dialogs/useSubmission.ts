import { useState } from "react";
import type { Server } from "../Server.ts";

/**
 * Does what a window is for, which stays open until then: what has failed can be tried again.
 * The work itself may say as well why it was refused.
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
