import type { DashboardContent } from "../../dashboards/definition.ts";
import type { ServerState } from "../../ServerState.ts";
import { arrangeInRows, type Places, placeWidgets } from "./places.ts";
import type { TabPlace } from "./tabs.ts";

/**
 * Where widgets stand on the grid of large screens. Those of the saved dashboard stay where they were
 * put for all who open it from then on, all others as long as it is open.
 */
export class WidgetPlaces {
  readonly #state: ServerState;
  readonly #dashboardId: string;
  readonly #arrange: () => Places;
  /** Later widgets move none of those that were there. */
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
    this.#state.viewerPlaces.set(this.#dashboardId, new Map([...this.#saved, ...saved]));
    this.#own = new Map([...this.#own, ...places]);
  }

  /** Without a tab, the widget has come to stand on the dashboard's own grid. */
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
    return this.#state.viewerPlaces.get(this.#dashboardId) ?? new Map();
  }
}
