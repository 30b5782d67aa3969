import type { Widget } from "../../widgets/Widget.ts";

/** A tab as the server describes it. */
interface StoredTab {
  readonly tabName?: string;
  readonly widgets?:
    | readonly { readonly widgetId?: number | string; readonly title?: string }[]
    | null;
}

export interface Tab {
  readonly title: string;
  readonly widgets: readonly Widget[];
  /** Its only widget takes all of it. */
  readonly isSingle: boolean;
}

export function isTabWidget({ kind }: Widget): boolean {
  return kind === "tabwidget";
}

/** The tabs of a tab widget with those widgets of the dashboard that stand in them. */
export function readTabs(tabWidget: Widget, widgets: readonly Widget[]): readonly Tab[] {
  const isSingle = tabWidget.properties?.singleWidget === true;
  return ((tabWidget.tabs ?? []) as readonly StoredTab[]).map(
    ({ tabName = "", widgets: stored }) => {
      const entries = stored ?? [];
      const inTab = entries.flatMap(
        ({ widgetId }) =>
          widgets.find((widget) => widget.id === Number(widgetId) && !isTabWidget(widget)) ?? [],
      );
      return {
        title: (isSingle && entries[0]?.title) || tabName,
        widgets: inTab,
        isSingle: isSingle && inTab.length === 1,
      };
    },
  );
}
