import { isValidElement } from "react";
import { toObject } from "../../shared/core/json.ts";
import type { HostRecord } from "../host/HostApi.ts";
import { idOf } from "../host/widgets.ts";

/** The properties by which pages name what a view is about. */
const NAMES = ["dashboardSid", "sid", "widgetId", "dataIndex", "dateSetupIndex", "keyId", "dimId"];

/** Tells what a view and the one in it are about: for something else, it is another view. */
export function subjectOf(properties: object): string {
  const { widgetRecord, filter, children, ...own } = toObject(properties);
  const ids = { ...toObject(filter), ...own };
  const widget = widgetRecord ? idOf(widgetRecord as HostRecord) : "";
  const inner = isValidElement<object>(children) ? subjectOf(children.props) : "";
  return [widget, ...NAMES.map((name) => ids[name] ?? ""), inner].join("|");
}
