import { useSyncExternalStore } from "react";
import type { ViewerRecord } from "../dashboard/ViewerRecord.ts";

const NOTHING: ViewerRecord["values"] = {};

/** The fields of a record, if there is one, anew after each answer that has changed any. */
export function useRecord(record: ViewerRecord | undefined): ViewerRecord["values"] {
  return useSyncExternalStore(
    (listen) => record?.onApply(listen) ?? (() => undefined),
    () => record?.values ?? NOTHING,
  );
}
