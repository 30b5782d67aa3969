import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import {
  readFlag,
  readList,
  readObject,
  readText,
  readWord,
} from "../../../shared/core/readers.ts";
import type { Widget } from "../../widgets/Widget.ts";

export interface Tab {
  readonly title: string;
  readonly widgets: readonly Widget[];
  /** Its only widget takes all of it. */
  readonly isSingle: boolean;
  /** What the server says of its background, among others. */
  readonly properties: JsonObject;
}

const readStoredTabs = readList(
  readObject({
    tabName: readWord,
    widgets: readList(readObject({ widgetId: Number, title: readWord })),
    properties: toObject,
  }),
);

/** How a widget looks at one breakpoint. Only tab widgets have a type and a style. */
interface BreakpointSetting {
  readonly name?: string;
  readonly showBorder?: boolean;
  /** A class of the server's style sheet. */
  readonly tabStyle?: string;
  readonly tabType?: string;
}

const readSettings = readList(
  readObject<BreakpointSetting>({
    name: readText,
    tabStyle: readText,
    tabType: readText,
    showBorder: readFlag,
  }),
);

export function isTabWidget({ kind }: Widget): boolean {
  return kind === "tabwidget";
}

/**
 * The tabs of a tab widget with the widgets that stand in them, which it takes from those that have no
 * place yet: each has only one.
 */
export function readTabs(tabWidget: Widget, unplaced: Map<number, Widget>): readonly Tab[] {
  const isSingle = tabWidget.properties?.singleWidget === true;
  return (readStoredTabs(tabWidget.tabs) ?? []).map((tab) => {
    const { tabName = "", widgets: entries = [], properties = {} } = tab;
    const inTab = entries.flatMap(({ widgetId = Number.NaN }) => {
      const widget = unplaced.get(widgetId);
      unplaced.delete(widgetId);
      return widget ?? [];
    });
    return {
      title: (isSingle && entries[0]?.title) || tabName,
      widgets: inTab,
      isSingle: isSingle && inTab.length === 1,
      properties,
    };
  });
}

/** The widget's own setting for a breakpoint, if it has one. */
export function ownSettingOf(
  { properties }: Widget,
  breakpointName?: string,
): BreakpointSetting | undefined {
  return readSettings(properties?.breakpoints)?.find(({ name }) => name === breakpointName);
}

/** The setting of a tab widget for a breakpoint. Where there is none, the first one counts. */
export function tabSettingOf(tabWidget: Widget, breakpointName?: string): BreakpointSetting {
  const [first = {}] = readSettings(tabWidget.properties?.breakpoints) ?? [];
  return ownSettingOf(tabWidget, breakpointName) ?? first;
}
