import { type JsonObject, toObject } from "../../core/json.ts";
import { readFlag, readList, readObject, readText, readWord } from "../../core/readers.ts";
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

/** How a tab widget looks at one breakpoint. */
interface TabSetting {
  readonly name?: string;
  /** A class of the server's style sheet. */
  readonly tabStyle?: string;
  readonly tabType?: string;
  readonly showBorder?: boolean;
}

const readSettings = readList(
  readObject<TabSetting>({
    name: readText,
    tabStyle: readText,
    tabType: readText,
    showBorder: readFlag,
  }),
);

export function isTabWidget({ kind }: Widget): boolean {
  return kind === "tabwidget";
}

/** The tabs of a tab widget with those widgets of the dashboard that stand in them. */
export function readTabs(tabWidget: Widget, widgets: readonly Widget[]): readonly Tab[] {
  const isSingle = tabWidget.properties?.singleWidget === true;
  return (readStoredTabs(tabWidget.tabs) ?? []).map((tab) => {
    const { tabName = "", widgets: entries = [], properties = {} } = tab;
    const inTab = entries.flatMap(
      ({ widgetId }) =>
        widgets.find((widget) => widget.id === widgetId && !isTabWidget(widget)) ?? [],
    );
    return {
      title: (isSingle && entries[0]?.title) || tabName,
      widgets: inTab,
      isSingle: isSingle && inTab.length === 1,
      properties,
    };
  });
}

/** The setting for a breakpoint. Where there is none, the first one counts. */
export function tabSettingOf({ properties }: Widget, breakpointName?: string): TabSetting {
  const settings = readSettings(properties?.breakpoints) ?? [];
  return settings.find(({ name }) => name === breakpointName) ?? settings[0] ?? {};
}
