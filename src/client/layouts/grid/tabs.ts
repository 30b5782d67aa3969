import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  readBoolean,
  readList,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import type { Widget } from "../../widgets/Widget.ts";

export interface Tab {
  readonly title: string;
  readonly widgets: readonly Widget[];
  /** The tab contains a single widget, which fills it. */
  readonly isSingle: boolean;
  /** The settings of the tab as the server has sent them, such as its background. */
  readonly properties: JsonObject;
}

const readStoredTabs = readList(
  readObject({
    tabName: readTextOrNumber,
    widgets: readList(readObject({ widgetId: Number, title: readTextOrNumber })),
    properties: toObject,
  }),
);

/**
 * The look of a widget in one range of page widths (breakpoint). Only tab widgets have a type and a style.
 */
interface BreakpointSetting {
  readonly name?: string;
  readonly showBorder?: boolean;
  /** A class of the server's style sheet. */
  readonly tabStyle?: string;
  readonly tabType?: string;
}

const readBreakpointSettings = readList(
  readObject<BreakpointSetting>({
    name: readText,
    tabStyle: readText,
    tabType: readText,
    showBorder: readBoolean,
  }),
);

export function isTabWidget({ kind }: Widget): boolean {
  return kind === "tabwidget";
}

/**
 * Reads the tabs of a tab widget. Removes their widgets from `unplacedWidgets`, because each widget can be in
 * only one tab.
 */
export function readTabs(tabWidget: Widget, unplacedWidgets: Map<number, Widget>): readonly Tab[] {
  const isSingle = tabWidget.properties?.singleWidget === true;
  return (readStoredTabs(tabWidget.tabs) ?? []).map((tab) => {
    const { tabName = "", widgets: entries = [], properties = {} } = tab;
    const tabWidgets = entries.flatMap(({ widgetId = Number.NaN }) => {
      const widget = unplacedWidgets.get(widgetId);
      unplacedWidgets.delete(widgetId);
      return widget ?? [];
    });
    return {
      title: (isSingle && entries[0]?.title) || tabName,
      widgets: tabWidgets,
      isSingle: isSingle && tabWidgets.length === 1,
      properties,
    };
  });
}

export function breakpointSettingOf(
  { properties }: Widget,
  breakpointName?: string,
): BreakpointSetting | undefined {
  return readBreakpointSettings(properties?.breakpoints)?.find(
    ({ name }) => name === breakpointName,
  );
}

/** If there is no setting for this breakpoint, the first one applies. */
export function tabWidgetSettingOf(tabWidget: Widget, breakpointName?: string): BreakpointSetting {
  const [first = {}] = readBreakpointSettings(tabWidget.properties?.breakpoints) ?? [];
  return breakpointSettingOf(tabWidget, breakpointName) ?? first;
}
