import { useEffect, useEffectEvent, useState } from "react";
import type { Server } from "../Server.ts";

/**
 * What the server last answered to a question. The next one leaves it in place for the time being.
 * Undefined before the first answer, and null where none could be had.
 * `onMissing` is for whoever can do nothing without it. The user has been told.
 */
export function useAnswer(server: Server, path: string, onMissing?: () => void): unknown {
  const [answer, setAnswer] = useState<unknown>();
  const missing = useEffectEvent(() => onMissing?.());
  useEffect(() => {
    let isCurrent = true;
    server.ask(path).then((given) => {
      if (!isCurrent) return;
      if (given === undefined) missing();
      setAnswer(given ?? null);
    }, reportError);
    return () => {
      isCurrent = false;
    };
  }, [server, path]);
  return answer;
}
