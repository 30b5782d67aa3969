import { type Reader, readObject, readWord } from "../../../shared/core/readers.ts";
import { readDate } from "../notifications.ts";

/** Who set up an alert, and when. */
export interface AlertJob {
  readonly jobName?: string;
  readonly createdOn?: Date;
  readonly createdByName?: string;
  readonly modifiedOn?: Date;
  readonly modifiedByName?: string;
}

export const readAlertJob: Reader<AlertJob> = readObject<AlertJob>({
  jobName: readWord,
  createdOn: readDate,
  createdByName: readWord,
  modifiedOn: readDate,
  modifiedByName: readWord,
});
