import { makeSearchFilter } from "../../shared/core/normalizeForSearch.ts";
import {
  type Reader,
  readBoolean,
  readDateTime,
  readObject,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import { formatDate } from "../../shared/text/dateFormats.ts";

/** The message with which an alert has informed the user. */
export interface AlertNotification {
  readonly id: string;
  readonly notificationDetailId?: string;
  /** The run of the alert that has sent this message. It is needed to open the dashboard. */
  readonly jobRunHistoryId?: string;
  readonly jobDetailId?: string;
  readonly resultGroupId?: string;
  readonly subjectText?: string;
  readonly message?: string;
  readonly userName?: string;
  readonly sentOn?: Date;
  readonly isRead?: boolean;
}

/** The notifications of one day, in the time zone of the device. */
export interface NotificationDay {
  /** Such as "Fri Dec 25 2026". Empty for notifications without a date. */
  readonly title: string;
  readonly notifications: readonly AlertNotification[];
}

const readers = {
  id: readTextOrNumber,
  notificationDetailId: readTextOrNumber,
  jobRunHistoryId: readTextOrNumber,
  jobDetailId: readTextOrNumber,
  resultGroupId: readTextOrNumber,
  subjectText: readTextOrNumber,
  message: readTextOrNumber,
  userName: readTextOrNumber,
  sentOn: readDateTime,
  isRead: readBoolean,
};

export const readNotification: Reader<AlertNotification> = readObject<AlertNotification>(
  readers,
  "id",
);

/**
 * Reads the notification in the history of an alert's run. It has no id if the user's list doesn't contain
 * it.
 */
export const readPartialNotification = readObject<Partial<AlertNotification>>(readers);

export function sortNewestFirst(
  notifications: readonly AlertNotification[],
): readonly AlertNotification[] {
  const timeOf = ({ sentOn }: AlertNotification) => sentOn?.getTime() ?? 0;
  return notifications.toSorted((one, other) => timeOf(other) - timeOf(one));
}

/** The notifications must be sorted by date. */
export function groupByDay(
  notifications: readonly AlertNotification[],
): readonly NotificationDay[] {
  const days = new Map<string, AlertNotification[]>();
  for (const notification of notifications) {
    const title = formatDay(notification);
    const ofDay = days.get(title);
    if (ofDay) ofDay.push(notification);
    else days.set(title, [notification]);
  }
  return [...days].map(([title, ofDay]) => ({ title, notifications: ofDay }));
}

function formatDay({ sentOn }: AlertNotification): string {
  return sentOn ? formatDate(sentOn, "D M d Y") : "";
}

export function formatTime({ sentOn }: AlertNotification): string {
  return sentOn ? formatDate(sentOn, "g:i A") : "";
}

/** Returns the notifications that contain this text in their subject, message, date or time. */
export function searchNotifications(
  notifications: readonly AlertNotification[],
  text: string,
): readonly AlertNotification[] {
  if (text === "") return notifications;
  const isFound = makeSearchFilter(text);
  return notifications.filter((notification) => {
    const { subjectText = "", message = "" } = notification;
    return isFound(
      [subjectText, message, formatTime(notification), formatDay(notification)].join(""),
    );
  });
}
