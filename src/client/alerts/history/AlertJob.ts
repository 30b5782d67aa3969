import { type Reader, readMoment, readObject, readWord } from "../../../shared/core/readers.ts";

export interface AlertJob {
  readonly jobName?: string;
  readonly createdOn?: Date;
  readonly createdByName?: string;
  readonly modifiedOn?: Date;
  readonly modifiedByName?: string;
}

export const readAlertJob: Reader<AlertJob> = readObject<AlertJob>({
  jobName: readWord,
  createdOn: readMoment,
  createdByName: readWord,
  modifiedOn: readMoment,
  modifiedByName: readWord,
});
