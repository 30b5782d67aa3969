import {
  type Reader,
  readDateTime,
  readObject,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";

export interface AlertJob {
  readonly jobName?: string;
  readonly createdOn?: Date;
  readonly createdByName?: string;
  readonly modifiedOn?: Date;
  readonly modifiedByName?: string;
}

export const readAlertJob: Reader<AlertJob> = readObject<AlertJob>({
  jobName: readTextOrNumber,
  createdOn: readDateTime,
  createdByName: readTextOrNumber,
  modifiedOn: readDateTime,
  modifiedByName: readTextOrNumber,
});
