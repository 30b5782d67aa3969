import type { DashboardContent } from "../../dashboards/DashboardContent.ts";
import type { ServerState } from "../../ServerState.ts";
import { arrangeInRows, type Places, placeWidgets } from "./places.ts";
import type { TabPlace } from "./tabs.ts";

/**
 * The positions of widgets on the viewer's grid. For widgets of the saved dashboard, they are stored for all
 * users. For new widgets, they are lost when the dashboard is closed.
 */
export class WidgetPlaces {
  readonly #state: ServerState;
  readonly #dashboardId: string;
  readonly #arrange: () => Places;
  /** Calculated only once, so that new widgets don't move the others. */
  #inRows: Places | undefined;
  readonly #savedIds: ReadonlySet<number>;
  #own: Places = new Map();

  constructor(
    state: ServerState,
    dashboardId: string,
    saved: DashboardContent,
    countRows: (gridId: number) => number,
  ) {
    this.#state = state;
    this.#dashboardId = dashboardId;
    this.#arrange = () => arrangeInRows(saved, countRows);
    this.#savedIds = new Set(saved.widgets.map(({ id }) => id));
  }

  move(places: Places): void {
    const saved = [...places].filter(([id]) => this.#savedIds.has(id));
    this.#state.viewerPositions.set(this.#dashboardId, new Map([...this.#saved, ...saved]));
    this.#own = new Map([...this.#own, ...places]);
  }

  /** Stores the tab of a widget. Null means the dashboard's own grid. */
  keepTab(widgetId: number, tab: TabPlace | null): void {
    const isSaved = this.#savedIds.has(widgetId) && (!tab || this.#savedIds.has(tab.groupId));
    if (!isSaved) return;
    const { viewerTabs } = this.#state;
    const before = viewerTabs.get(this.#dashboardId) ?? [];
    viewerTabs.set(this.#dashboardId, new Map([...before, [widgetId, tab]]));
  }

  list(content: DashboardContent) {
    this.#inRows ??= this.#arrange();
    return placeWidgets(content, new Map([...this.#saved, ...this.#own]), this.#inRows);
  }

  get #saved(): Places {
    return this.#state.viewerPositions.get(this.#dashboardId) ?? new Map();
  }
}
