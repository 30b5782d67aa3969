import { compareStructural } from "mobx";
import { createContext, isValidElement, useState } from "react";
import { toObject } from "../../shared/core/json.ts";
import type { HostRecord } from "../host/HostApi.ts";
import { getWidgetId } from "../host/widgets.ts";
import type { DialogExchange } from "./DialogExchange.ts";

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
interface WindowState {
  /**
   * The exchange of the dialog in the window. While the dialog is saving, the page may already pass the saved
   * values. The dialog must not start again then, unless the user has left it.
   */
  exchange?: DialogExchange;
}

export const WindowStateContext = createContext<WindowState | undefined>(undefined);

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
  initialValues: readonly unknown[],
  windowState: WindowState,
): string {
  const [last, setLast] = useState({ initialValues, restartCount: 0 });
  const { exchange } = windowState;
  if (
    !compareStructural(last.initialValues, initialValues) &&
    (!exchange?.isFinishing || exchange.isClosed)
  ) {
    const saved = [exchange?.unsavedInput.savedDraft ?? []].flat();
    const isSaved = compareStructural(
      [...saved, ...last.initialValues.slice(saved.length)],
      initialValues,
    );
    const wasNew = last.initialValues.length === 0;
    const isContinued = isSaved || (exchange?.hasUnsavedInput && (wasNew || hasWidget(properties)));
    setLast({
      initialValues,
      restartCount: isContinued ? last.restartCount : last.restartCount + 1,
    });
  }
  return `${buildSubjectKey(properties)}|${last.restartCount}`;
}

function hasWidget(properties: object): boolean {
  const { widgetId, widgetRecord } = toObject(properties);
  return Boolean(widgetRecord) || widgetId != null;
}

function buildSubjectKey(properties: object): string {
  const { widgetRecord, children, ...ids } = toObject(properties);
  const widget = widgetRecord ? getWidgetId(widgetRecord as HostRecord) : "";
  const inner = isValidElement<object>(children) ? buildSubjectKey(children.props) : "";
  return [widget, ...SUBJECT_PROPERTIES.map((name) => ids[name] ?? ""), inner].join("|");
}
