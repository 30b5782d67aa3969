import { useEffect, useState } from "react";
import type { Server } from "../Server.ts";

/** The state of a request, and its answer. */
export interface Answer {
  /** Undefined before the first answer. During the next request, the previous answer stays. */
  readonly value: unknown;
  readonly failure: string | undefined;
  readonly askAgain: () => void;
}

export function useAnswer(server: Server, path: string): Answer {
  const [value, setValue] = useState<unknown>();
  const [failed, setFailed] = useState<{ readonly path: string; readonly message: string }>();
  const failure = failed?.path === path ? failed.message : undefined;
  const hasFailed = failure !== undefined;
  useEffect(() => {
    if (hasFailed) return;
    let isCurrent = true;
    server.send(path).then(
      (answer) => isCurrent && setValue(answer),
      (reason: unknown) =>
        isCurrent && setFailed({ path, message: server.explain(Object(reason)) }),
    );
    return () => {
      isCurrent = false;
    };
  }, [server, path, hasFailed]);
  return { value, failure, askAgain: () => setFailed(undefined) };
}
