import {
  anything,
  boolean,
  just,
  optional,
  type Questions,
  record,
  someOf,
  text,
  textLike,
} from "../shapes.ts";
import { id } from "./values.ts";
import { moment } from "./widgets.ts";

const notification = record({ id: text, isRead: boolean });

const subscription = record({ id: text, userName: text, notificationDetailId: text });

export const alerts: Questions = {
  "POST api/rules/formulas": {
    "criteria of an alert as text": { to: text, from: text, body: anything },
  },
  "POST api/notifications/searches/histories/*": {
    notifications: {
      body: record({ pluginName: just("widgetAlert"), start: moment, dataSetId: id }),
    },
  },
  "POST api/notifications/markasread": {
    notifications: { body: someOf(notification) },
  },
  "POST api/notifications/markasunread": {
    notifications: { body: someOf(notification) },
  },
  "POST api/notifications/unsubscribe": {
    notifications: { body: someOf(subscription) },
  },
  "POST api/notifications/*": {
    "number of unread ones": {
      body: record({
        pluginName: just("widgetAlert"),
        start: moment,
        dataSetId: id,
        auxiliaryDataSearch: record({ isRead: just(false) }),
      }),
    },
  },
  "POST api/alerts/registration": {
    device: {
      body: record({
        userName: text,
        platform: textLike(/^[A-Z][^A-Z]*$/),
        model: textLike(/./),
        serial: text,
        token: text,
      }),
    },
  },
  "GET api/jobs/*": {
    "alert, or what it has found": { _dc: optional(anything) },
  },
};
