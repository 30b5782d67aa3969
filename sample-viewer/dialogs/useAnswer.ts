import { useEffect, useState } from "react";
import type { ServerConnection } from "../ServerConnection.ts";

/** The state of a request, and its answer. */
export interface AnswerState {
  /** Undefined before the first answer. During the next request, the previous answer stays. */
  readonly value: unknown;
  readonly failure: string | undefined;
  readonly retry: () => void;
}

export function useAnswer(server: ServerConnection, path: string): AnswerState {
  const [value, setValue] = useState<unknown>();
  const [failed, setFailed] = useState<{ readonly path: string; readonly message: string }>();
  const failure = failed?.path === path ? failed.message : undefined;
  const hasFailed = failure !== undefined;
  useEffect(() => {
    if (hasFailed) return;
    let isCurrent = true;
    server.fetchData(path).then(
      (answer) => isCurrent && setValue(answer),
      (reason: unknown) =>
        isCurrent && setFailed({ path, message: server.handleFailure(Object(reason)) }),
    );
    return () => {
      isCurrent = false;
    };
  }, [server, path, hasFailed]);
  return { value, failure, retry: () => setFailed(undefined) };
}
