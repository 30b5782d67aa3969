import {
  anything,
  boolean,
  type KnownRequests,
  nonEmptyListOf,
  oneOf,
  optional,
  record,
  text,
  textMatching,
} from "../shapes.ts";
import { id } from "./values.ts";
import { moment } from "./widgets.ts";

const notification = record({ id: text, isRead: boolean });

const subscription = record({ id: text, userName: text, notificationDetailId: text });

export const alerts: KnownRequests = {
  "POST api/rules/formulas": {
    "criteria of an alert as text": { to: text, from: text, body: anything },
  },
  "POST api/notifications/searches/histories/*": {
    notifications: {
      body: record({ pluginName: oneOf("widgetAlert"), start: moment, dataSetId: id }),
    },
  },
  "POST api/notifications/markasread": {
    notifications: { body: nonEmptyListOf(notification) },
  },
  "POST api/notifications/markasunread": {
    notifications: { body: nonEmptyListOf(notification) },
  },
  "POST api/notifications/unsubscribe": {
    notifications: { body: nonEmptyListOf(subscription) },
  },
  "POST api/notifications/*": {
    "number of unread ones": {
      body: record({
        pluginName: oneOf("widgetAlert"),
        start: moment,
        dataSetId: id,
        auxiliaryDataSearch: record({ isRead: oneOf(false) }),
      }),
    },
  },
  "POST api/alerts/registration": {
    device: {
      body: record({
        userName: text,
        platform: textMatching(/^[A-Z][^A-Z]*$/),
        model: textMatching(/./),
        serial: text,
        token: text,
      }),
    },
  },
  "GET api/jobs/*": {
    "alert, or what it has found": { _dc: optional(anything) },
  },
};
