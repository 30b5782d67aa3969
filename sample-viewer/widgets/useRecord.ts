import { useSyncExternalStore } from "react";
import type { ViewerRecord } from "../dashboard/ViewerRecord.ts";

const NOTHING: ViewerRecord["values"] = {};

/** Returns the fields of a record, if there is one. They are updated after each answer that changes them. */
export function useRecord(record: ViewerRecord | undefined): ViewerRecord["values"] {
  return useSyncExternalStore(
    (listen) => record?.subscribe(listen) ?? (() => undefined),
    () => record?.values ?? NOTHING,
  );
}
