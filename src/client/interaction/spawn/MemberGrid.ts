import { runInAction } from "mobx";
import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readNumber } from "../../../shared/core/readers.ts";
import { isTranslationOf } from "../../../shared/text/serverTexts.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { MemberField, TappedMember } from "../../widgets/TappedMember.ts";
import { Widget } from "../../widgets/Widget.ts";
import type { SelectedArea, WidgetHost } from "../../widgets/WidgetHost.ts";
import { createInertHost } from "../createInertHost.ts";
import { formatMemberCondition } from "./formatMemberCondition.ts";

const ROWS_PER_REQUEST = 50;

/** What to request from the server. `spawnParams` defines which members the grid contains. */
interface MemberGridRequest {
  readonly source: Widget;
  readonly spawnParams: JsonObject;
}

/**
 * A grid that isn't part of the dashboard. It lists the members that a figure counts, or those in an area of
 * a chart.
 */
interface MemberGridContent {
  /** The widget in which the user has tapped the figure, or selected the area. */
  readonly source: Widget;
  readonly widget: Widget;
  readonly host: WidgetHost;
  readonly subtitle: string;
}

/** The page with a grid of members: those that a figure counts, or those in an area of a chart. */
export class MemberGrid {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  content: MemberGridContent | undefined = undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    observeFields(this);
    dashboard.events.on("areaselection", this.openMembersInArea, dashboard.closed);
  }

  /** Opens the members that a figure counts. If there are none, shows a message and returns false. */
  openCountedMembers(source: Widget, member: TappedMember, field: MemberField): Promise<boolean> {
    const spawnParams = {
      keyDim: source.context?.selectedFirstBy,
      hostCode: member.hostCode,
      column: field.columnId,
      row: field.rowId,
      memberDescription: member.name,
    };
    return this.#openGrid({ source, spawnParams });
  }

  async openMembersInArea(source: Widget, { xMin, xMax, yMin, yMax }: SelectedArea): Promise<void> {
    if (this.#dashboard.disabledActions.drilling) return;
    const spawnParams = {
      xMin,
      xMax,
      yMin,
      yMax,
      isScatterSelectAction: true,
      shouldWidgetOpenInGridMode: true,
      x: 0,
      y: 0,
    };
    await this.#openGrid({ source, spawnParams }, readNumber(source.copyChartSettings()?.pageSize));
  }

  close(): void {
    this.content = undefined;
  }

  async #openGrid(request: MemberGridRequest, pageSize?: number): Promise<boolean> {
    const answer = await this.#requestGrid(request, pageSize);
    if (!answer) return false;
    const widget = new Widget(answer);
    // The grid only calls this function to load more rows. Changes with `parameters`, such as a new sort
    // order, aren't possible in this grid.
    const host = createInertHost(this.#dashboard, async (_, { parameters } = {}) =>
      parameters ? false : this.#loadMoreRows(request, widget),
    );
    runInAction(() => {
      const { source } = request;
      this.content = { source, widget, host, subtitle: formatMemberCondition(answer) };
    });
    return true;
  }

  /** Merges the new rows into the existing widget, so that the grid keeps its scroll position. */
  async #loadMoreRows(request: MemberGridRequest, widget: Widget): Promise<boolean> {
    const { paging, records } = toObject(widget.swapGrid);
    const visibleRowCount = readNumber(toObject(paging).pageSize) ?? toList(records).length;
    const answer = await this.#requestGrid(request, visibleRowCount + ROWS_PER_REQUEST);
    if (answer) runInAction(() => widget.merge({ swapGrid: answer.swapGrid }));
    return answer !== undefined;
  }

  async #requestGrid(
    { source, spawnParams }: MemberGridRequest,
    pageSize: number | undefined,
  ): Promise<JsonObject | undefined> {
    const { connection, messages, texts } = this.#app;
    const answer = await this.#dashboard.requestData({
      widgetId: source.id,
      spawnParams: JSON.stringify(spawnParams),
      ...(pageSize !== undefined && { pageSize }),
    });
    if (!answer.ok) {
      connection.showFailure(answer);
      return undefined;
    }
    const data = answer.data ?? {};
    if (isTranslationOf("NO_DATA_AVAILABLE", data.message)) {
      void messages.alert("", texts.NO_DATA_AVAILABLE);
    } else if (data.swapGrid) return data;
    else void messages.alert("", texts.IDS_UNEXPECTED_ERROR);
    return undefined;
  }
}
