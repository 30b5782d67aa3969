import { compareStructural } from "mobx";
import { createContext, isValidElement, useState } from "react";
import { toObject } from "../../shared/core/json.ts";
import type { HostRecord } from "../host/HostApi.ts";
import { idOf } from "../host/widgets.ts";
import type { Exchange } from "./Exchange.ts";

/** The properties by which pages name what a view is about. */
const NAMES = [
  "dashboardSid",
  "sid",
  "dashboardId",
  "widgetId",
  "dataIndex",
  "dateSetupIndex",
  "keyId",
  "dimId",
];

/** What all views in a window know of each other. */
interface WindowWork {
  /**
   * Of the dialog. While it finishes, the page may draw what it saves: that makes no other view, unless
   * its user has left.
   */
  exchange?: Exchange;
}

export const WorkContext = createContext<WindowWork | undefined>(undefined);

/**
 * Tells what a view and the one in it are about: for something else, it is another view. So it is with
 * other values to begin with, as some views are told nothing else of their widget. What the
 * dialog has saved doesn't count as such, however late the page draws it. A page may tell that in
 * another form than the dialog: where the widget is named, or all was new, who is in the middle of it can
 * go on all the same.
 */
export function useSubject(
  properties: object,
  starts: readonly unknown[],
  work: WindowWork,
): string {
  const [last, setLast] = useState({ starts, turn: 0 });
  const { exchange } = work;
  if (!compareStructural(last.starts, starts) && (!exchange?.isFinishing || exchange.hasLeft)) {
    const saved = [exchange?.work.kept ?? []].flat();
    const isSaved = compareStructural([...saved, ...last.starts.slice(saved.length)], starts);
    const wasNew = last.starts.length === 0;
    const goesOn = isSaved || (exchange?.isWorkedOn && (wasNew || namesWidget(properties)));
    setLast({ starts, turn: goesOn ? last.turn : last.turn + 1 });
  }
  return `${nameSubject(properties)}|${last.turn}`;
}

function namesWidget(properties: object): boolean {
  const { widgetId, widgetRecord } = toObject(properties);
  return Boolean(widgetRecord) || widgetId != null;
}

function nameSubject(properties: object): string {
  const { widgetRecord, children, ...ids } = toObject(properties);
  const widget = widgetRecord ? idOf(widgetRecord as HostRecord) : "";
  const inner = isValidElement<object>(children) ? nameSubject(children.props) : "";
  return [widget, ...NAMES.map((name) => ids[name] ?? ""), inner].join("|");
}
