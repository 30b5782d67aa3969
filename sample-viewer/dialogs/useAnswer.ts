import { useEffect, useState } from "react";
import type { Server } from "../Server.ts";

/** What the server last answered to a question. The next one leaves it in place for the time being. */
export function useAnswer(server: Server, path: string): unknown {
  const [answer, setAnswer] = useState<unknown>();
  useEffect(() => {
    let isCurrent = true;
    server.ask(path).then((given) => {
      if (isCurrent) setAnswer(given);
    }, reportError);
    return () => {
      isCurrent = false;
    };
  }, [server, path]);
  return answer;
}
