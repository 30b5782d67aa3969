import { useSyncExternalStore } from "react";
import type { ViewerRecord } from "../dashboard/ViewerRecord.ts";

/** The fields of a record, anew after each answer that has changed any. */
export function useRecord(record: ViewerRecord): ViewerRecord["values"] {
  return useSyncExternalStore(
    (listen) => record.onApply(listen),
    () => record.values,
  );
}
