import type { DashboardContent } from "../dashboards/definition.ts";
import {
  type DashboardAnswer,
  type DashboardRequest,
  type OpenedDashboard,
  openDashboard,
  updateDashboard,
} from "../dashboards/open.ts";
import type { ServerState, Session } from "../ServerState.ts";
import type { WidgetAnswer } from "../widgets/answer.ts";
import { type Fields, toFields } from "../widgets/json.ts";
import { describeWidget } from "./describeWidget.ts";
import { GRID, type Places, placeWidgets } from "./places.ts";

/** What a user has made of one widget. */
export interface WidgetChanges {
  /** The way through its members, each step as the phone client writes it. */
  readonly downLevels: readonly Fields[];
  readonly sort?: Fields;
  /** Of its grid, the first is 1. */
  readonly page?: number;
  /** Display properties that differ from those of the dashboard. */
  readonly properties?: Fields;
  readonly selected?: SelectedMember | undefined;
}

interface SelectedMember {
  readonly index: number;
  readonly hostCode: string;
  readonly name: string;
  /** Its levels from the first one down, as the page has sent them. */
  readonly path: readonly unknown[];
}

const UNCHANGED: WidgetChanges = { downLevels: [] };

/** The page for large screens shows all widgets at once, and holds the paths of members as texts. */
const FEATURES = { lazyLoadWidgets: false, rowTotalsSeparate: true, usesMemberList: true };

/**
 * A dashboard that is open on a large screen. Requests about it tell only what is new, so all that
 * its user has done to it is kept here.
 */
export class OpenDashboard {
  readonly sid = crypto.randomUUID();
  readonly #state: ServerState;
  readonly #session: Session;
  /** As it was saved, and changed for good since. */
  shown: OpenedDashboard;
  /** What the whole dashboard is filtered by, in the form of the phone client's requests. */
  filters: Fields | undefined;
  #changes: ReadonlyMap<number, WidgetChanges> = new Map();

  constructor(state: ServerState, session: Session, shown: OpenedDashboard) {
    this.#state = state;
    this.#session = session;
    this.shown = shown;
  }

  belongsTo({ user }: Session): boolean {
    return user === this.#session.user;
  }

  get content(): DashboardContent {
    return this.shown.makeContent();
  }

  changesOf(widgetId: number): WidgetChanges {
    return this.#changes.get(widgetId) ?? UNCHANGED;
  }

  /** All that a page needs to show it. */
  describe(): DashboardAnswer {
    const answer = openDashboard(this.#state.company, this.shown, this.#request());
    if (!answer.widgets) return answer;
    const places = placeWidgets(this.content, this.#places);
    return {
      ...answer,
      preferences: {
        ...toFields(answer.preferences),
        layoutMode: "dynamic",
        breakpointConfigs: [GRID],
      },
      widgets: this.#describe(answer).map((widget) => ({
        ...widget,
        properties: {
          ...toFields(widget.properties),
          layoutConfig: [places.get(Number(widget.id))],
        },
      })),
    };
  }

  /**
   * Changes one widget. Answers with it, and with all others that show something else from then on
   * as its `otherWidgets`. What was refused has changed nothing.
   */
  change(widgetId: number, change: Partial<WidgetChanges>): DashboardAnswer {
    const before = this.#changes;
    const previousFields = this.#request().fields;
    this.#changes = new Map(before).set(widgetId, { ...this.changesOf(widgetId), ...change });
    const answer = this.#update([widgetId], previousFields);
    if (answer.errorMessage) this.#changes = before;
    return answer;
  }

  /** Gives one widget as it is now. */
  describeWidget(widgetId: number): DashboardAnswer {
    return this.#update([widgetId]);
  }

  moveWidgets(places: Places): void {
    const { id } = this.shown;
    this.#state.viewerPlaces.set(id, new Map([...this.#places, ...places]));
  }

  get #places(): Places {
    return this.#state.viewerPlaces.get(this.shown.id) ?? new Map();
  }

  #update(
    widgetIds: readonly number[],
    previousFields?: DashboardRequest["fields"],
  ): DashboardAnswer {
    const request = this.#request({ widgetIds: JSON.stringify(widgetIds) });
    const answer = updateDashboard(this.#state.company, this.shown, { ...request, previousFields });
    if (answer.errorMessage) return answer;
    const [widget, ...otherWidgets] = this.#describe(answer);
    if (!widget) return { errorMessage: "This widget is not on the dashboard any more." };
    return { ...widget, ...(otherWidgets.length > 0 && { otherWidgets }) };
  }

  #describe({ widgets = [] }: DashboardAnswer): WidgetAnswer[] {
    return widgets.map((widget) => describeWidget(widget, this.changesOf(widget.id)));
  }

  #request(more: Readonly<Record<string, string>> = {}): DashboardRequest {
    const { dataSet, user } = this.#session;
    const widgets = [...this.#changes].map(([id, { downLevels, sort }]) => ({
      ...{ id, downLevels, sort },
      // Pages are cut from the whole grid.
      gridPageSize: Number.MAX_SAFE_INTEGER,
    }));
    const features = Object.entries(dataSet.features).map(([name, value]) => [
      name,
      value === true,
    ]);
    return {
      sid: this.sid,
      fields: {
        sid: this.sid,
        widgets: JSON.stringify(widgets),
        ...(this.filters && { workspaceFilters: JSON.stringify(this.filters) }),
        ...more,
      },
      features: { ...Object.fromEntries(features), ...FEATURES },
      isAdvancedViewer: user.isAdvancedViewer,
      findByPath: (path) => this.#state.catalogue.dashboards.find((each) => each.path === path),
    };
  }
}
