import { compareStructural } from "mobx";
import { createContext, isValidElement, useState } from "react";
import { toObject } from "../../shared/core/json.ts";
import type { HostRecord } from "../host/HostApi.ts";
import { widgetIdOf } from "../host/widgets.ts";
import type { Exchange } from "./Exchange.ts";

/** The properties in which pages pass ids. They identify the widget or dashboard that a view is about. */
const SUBJECT_PROPERTIES = [
  "dashboardSid",
  "sid",
  "dashboardId",
  "widgetId",
  "dataIndex",
  "dateSetupIndex",
  "keyId",
  "dimId",
];

/** The state that all views in a window share. */
interface WindowWork {
  /**
   * Set by the dialog in the window. While it is saving, the page may already pass the saved values. The
   * dialog must not start again then, unless the user has left it.
   */
  exchange?: Exchange;
}

export const WorkContext = createContext<WindowWork | undefined>(undefined);

/**
 * Returns a React key, so that a view starts again when it is about another widget or dashboard. Some views
 * don't get any ids, so other initial values also change the key. There are two exceptions:
 *
 * - The dialog has just saved these values.
 * - There is unsaved input, and either the page names the widget, or there were no initial values before. The
 *   new values may be the saved ones in another format.
 */
export function useViewKey(
  properties: object,
  starts: readonly unknown[],
  work: WindowWork,
): string {
  const [last, setLast] = useState({ starts, turn: 0 });
  const { exchange } = work;
  if (!compareStructural(last.starts, starts) && (!exchange?.isFinishing || exchange.isClosed)) {
    const saved = [exchange?.work.savedDraft ?? []].flat();
    const isSaved = compareStructural([...saved, ...last.starts.slice(saved.length)], starts);
    const wasNew = last.starts.length === 0;
    const goesOn = isSaved || (exchange?.isBeingEdited && (wasNew || namesWidget(properties)));
    setLast({ starts, turn: goesOn ? last.turn : last.turn + 1 });
  }
  return `${subjectKeyOf(properties)}|${last.turn}`;
}

function namesWidget(properties: object): boolean {
  const { widgetId, widgetRecord } = toObject(properties);
  return Boolean(widgetRecord) || widgetId != null;
}

function subjectKeyOf(properties: object): string {
  const { widgetRecord, children, ...ids } = toObject(properties);
  const widget = widgetRecord ? widgetIdOf(widgetRecord as HostRecord) : "";
  const inner = isValidElement<object>(children) ? subjectKeyOf(children.props) : "";
  return [widget, ...SUBJECT_PROPERTIES.map((name) => ids[name] ?? ""), inner].join("|");
}
