import type { DashboardContent } from "../../dashboards/DashboardContent.ts";
import { findWidgetView, readDashboardState } from "../../dashboards/DashboardState.ts";
import { addWidgetsToSlots, type GridArea } from "../../dashboards/layouts.ts";
import {
  type DashboardAnswer,
  type DashboardRequest,
  getFailureMessage,
  type OpenedDashboard,
  openDashboard,
  updateDashboard,
} from "../../dashboards/openDashboard.ts";
import type { SampleDashboard } from "../../dashboards/sampleDashboards.ts";
import type { ServerState, Session } from "../../ServerState.ts";
import type { DataWidget, WidgetDefinition } from "../../widgets/definition.ts";
import { formatDimensionIds } from "../../widgets/drills/selections.ts";
import { type Fields, parseJson, toFields } from "../../widgets/json.ts";
import { readPageSize } from "../../widgets/sorting.ts";
import { isDataWidget, type WidgetAnswer } from "../../widgets/WidgetAnswer.ts";
import { listMembersWithFigures, type WidgetView } from "../../widgets/WidgetView.ts";
import { arrangeGrids } from "../columns/arrangeColumns.ts";
import { describeColumns } from "../columns/describeColumns.ts";
import { AppliedRules } from "../dynamic-filters/AppliedRules.ts";
import type { OwnFigures } from "../grids/ownFigures.ts";
import { type Now, type RecipientFilters, UNCHANGED, type WidgetChanges } from "./changes.ts";
import { type Contents, fillIn } from "./contents.ts";
import { describeWidget } from "./describeWidget.ts";
import { findRoom, GRID, type Places } from "./places.ts";
import { isTabGroup, placeInTabs, type TabPlace } from "./tabs.ts";
import { WidgetPlaces } from "./WidgetPlaces.ts";
import { writeRequest } from "./writeRequest.ts";

/** Returns the widget with other settings. */
type Redefine = (widget: DataWidget) => DataWidget;

/** In columns and rows of the dashboard's grid. */
const NEW_WIDGET = { width: 4, height: 4 };

/**
 * A dashboard that is open in the web viewer. Each request contains only the latest change, so all earlier
 * ones are stored here.
 */
export class OpenDashboard {
  readonly sid = crypto.randomUUID();
  readonly rules = new AppliedRules();
  readonly #state: ServerState;
  readonly #session: Session;
  readonly #saved: OpenedDashboard;
  readonly #places: WidgetPlaces;
  #highestId: number;
  #now: Now;

  constructor(
    state: ServerState,
    session: Session,
    saved: OpenedDashboard & Pick<SampleDashboard, "openingFields">,
  ) {
    this.#state = state;
    this.#session = session;
    this.#saved = saved;
    const inTabs = state.viewerTabs.get(saved.id) ?? new Map();
    const content = fillIn(saved.makeContent(), state.viewerContents.get(saved.id) ?? new Map());
    const filters = readSavedFilters(saved.openingFields);
    this.#now = { content: placeInTabs(content, inTabs), filters, changes: new Map() };
    this.#places = new WidgetPlaces(state, saved.id, content, this.#countRows);
    this.#highestId = Math.max(0, ...content.widgets.map(({ id }) => id));
  }

  belongsTo({ user }: Session): boolean {
    return user === this.#session.user;
  }

  get content(): DashboardContent {
    return this.#now.content;
  }

  /**
   * The filters of the dashboard. At first, the object lists all that the dashboard offers, without members,
   * because missing filters count as removed.
   */
  get filters(): Fields {
    const { filters = {} } = this.#now;
    if (Object.keys(toFields(filters.dimension)).length > 0) return filters;
    const { dimensions } = this.#state.company;
    const keys = (this.content.filters ?? []).map((id) => formatDimensionIds(dimensions[id]));
    return { ...filters, dimension: Object.fromEntries(keys.map((key) => [key, []])) };
  }

  readonly changesOf = (widgetId: number): WidgetChanges =>
    this.#now.changes.get(widgetId) ?? UNCHANGED;

  /** Returns the figures that users have entered in the widget's grid. */
  ownFiguresOf(widgetId: number): OwnFigures {
    const { properties } = this.content.widgets.find(({ id }) => id === widgetId) ?? {};
    return this.#state.ownFigures.get(properties?.ownFigure) ?? {};
  }

  /** Returns what a widget shows in its current state. Undefined if it has no figures. */
  lookAt(widgetId: number): WidgetView | undefined {
    const scene = readDashboardState(
      this.#state.company,
      this.#shown.makeContent(),
      this.#write(this.#now),
    );
    return findWidgetView(scene, widgetId);
  }

  /** Returns the current number of rows in a grid. */
  readonly #countRows = (widgetId: number): number => {
    const view = this.lookAt(widgetId);
    if (!view?.by) return 0;
    if (!view.widget.grid?.isSwapped)
      return listMembersWithFigures(view, view.by, [view.range]).length;
    return view.measures.length * (view.widget.isCompared ? 3 : 1);
  };

  /** Returns everything that the web viewer needs to show the dashboard. */
  describe(): DashboardAnswer {
    const answer = openDashboard(this.#state.company, this.#shown, this.#write(this.#now));
    if (!answer.widgets) return answer;
    const preferences = toFields(answer.preferences);
    const { places } = this;
    const { widgets, ...described } = this.#describe(answer);
    return {
      ...described,
      preferences: { ...preferences, layoutMode: "dynamic", breakpointConfigs: [GRID] },
      widgets: widgets.map((widget) => ({
        ...widget,
        properties: { ...toFields(widget.properties), layoutConfig: [places.get(widget.id)] },
      })),
    };
  }

  /**
   * Changes a widget, and returns it. `otherWidgets` contains those that have changed with it. A refused
   * change has no effect.
   */
  change(widgetId: number, change: Partial<WidgetChanges>): DashboardAnswer {
    return this.#answerWidget(widgetId, this.#with(widgetId, change));
  }

  /** Like `change`, but also adds a step, in the format of the phone client. */
  addStep(widgetId: number, step: Fields, change?: Partial<WidgetChanges>): DashboardAnswer {
    const { downLevels } = this.changesOf(widgetId);
    return this.change(widgetId, { ...change, downLevels: [...downLevels, step] });
  }

  /** Returns the state after a change. Column settings that the change doesn't contain stay as they are. */
  #with(widgetId: number, { columns, ...change }: Partial<WidgetChanges>): Now {
    const before = this.changesOf(widgetId);
    const changed = { ...before, ...change, columns: { ...before.columns, ...columns } };
    return { ...this.#now, changes: new Map(this.#now.changes).set(widgetId, changed) };
  }

  /** Expands a row of a grid, and returns the rows below it. */
  expandRow(widgetId: number, path: string): Fields {
    const { expanded = [] } = this.changesOf(widgetId);
    const about = { widgetId: String(widgetId), isExpansion: "true" };
    const request = this.#write(this.#with(widgetId, { expanded: [path] }), about);
    const answer = updateDashboard(this.#state.company, this.#shown, request);
    if (answer.errorMessage) return answer;
    this.trackRows(widgetId, [...expanded, path]);
    return toFields(answer.widgets?.[0]);
  }

  /** Stores which rows are expanded. */
  trackRows(widgetId: number, expanded: readonly string[]): void {
    this.#now = this.#with(widgetId, { expanded: [...new Set(expanded)] });
  }

  /** Changes the settings of a widget, until the dashboard is closed. */
  redefine(widgetId: number, redefine: Redefine): DashboardAnswer {
    const content = this.#redefine((widget) =>
      widget.id === widgetId ? redefine(widget) : widget,
    );
    return this.#answerWidget(widgetId, { ...this.#now, content });
  }

  /** Like `redefine`, for all widgets. Returns those that have changed. */
  redefineAll(redefine: Redefine): DashboardAnswer {
    const content = this.#redefine(redefine);
    const changed = content.widgets.filter((widget) => !this.content.widgets.includes(widget));
    const ids = changed.map(({ id }) => id);
    return ids.length > 0 ? this.#take({ ...this.#now, content }, ids) : { widgets: [] };
  }

  #redefine(redefine: Redefine): DashboardContent {
    const widgets = this.content.widgets.map((widget) =>
      isDataWidget(widget) ? redefine(widget) : widget,
    );
    return { ...this.content, widgets };
  }

  /** Stores the text of a widget, also for users who open the dashboard later. */
  writeContent(widgetId: number, text: string): DashboardAnswer {
    const { id } = this.#saved;
    const written: Contents = new Map([[widgetId, text]]);
    const before = this.#state.viewerContents.get(id) ?? [];
    this.#state.viewerContents.set(id, new Map([...before, ...written]));
    return this.#answerWidget(widgetId, { ...this.#now, content: fillIn(this.content, written) });
  }

  /** Returns the filters and all widgets. */
  filter(filters: Fields): DashboardAnswer {
    return this.#takeFilters({ filters });
  }

  /** Presses or releases a button. Returns the same as `filter`. */
  press(widgetId: number, step: Fields): DashboardAnswer {
    const { downLevels } = this.changesOf(widgetId);
    return this.#takeFilters(this.#with(widgetId, { downLevels: [...downLevels, step] }));
  }

  get recipientFilters(): readonly unknown[] {
    return this.#now.recipientFilters?.items ?? [];
  }

  /** Returns the members that the recipients' filters select now. */
  selectRecipients(): readonly Fields[] {
    return this.#now.recipientFilters?.select(this.filters) ?? [];
  }

  filterForRecipients(recipientFilters: RecipientFilters): DashboardAnswer {
    return this.#takeFilters({ recipientFilters });
  }

  /** Replaces the content, until the dashboard is closed. Returns the whole dashboard. */
  revise(content: DashboardContent, filters = this.#now.filters): DashboardAnswer {
    const before = this.#now;
    this.#now = { ...before, content, filters };
    const answer = this.describe();
    if (answer.errorMessage) this.#now = before;
    return answer;
  }

  /**
   * Returns the id for a new widget. Ids of removed widgets are not used again, because the changes to these
   * are still stored.
   */
  takeId(): number {
    this.#highestId += 1;
    return this.#highestId;
  }

  /** Adds a widget with a new id, and returns it. By default, it gets the first free position. */
  addWidget(
    widget: WidgetDefinition,
    place: Pick<GridArea, "x" | "y"> = this.#findRoom(),
    change = UNCHANGED,
  ): DashboardAnswer {
    const id = this.takeId();
    const content = {
      ...this.content,
      widgets: [...this.content.widgets, { ...widget, id }],
      // The server only sends figures for widgets in a slot.
      ...addWidgetsToSlots(this.content, [id]),
    };
    const changes = new Map(this.#now.changes).set(id, change);
    const answer = this.#take({ ...this.#now, content, changes }, [id]);
    if (answer.errorMessage) return answer;
    this.moveWidgets(new Map([[id, { ...place, ...NEW_WIDGET }]]));
    const widgets = this.describe().widgets?.filter((other) => other.id === id) ?? [];
    return { sid: this.sid, widgets };
  }

  #findRoom(): GridArea {
    const inTabs = this.content.widgets
      .filter(isTabGroup)
      .flatMap(({ tabs }) => tabs.flatMap(({ widgets }) => widgets));
    const taken = [...this.#places.list(this.content)].filter(([id]) => !inTabs.includes(id));
    return findRoom(
      taken.map(([, { position, size }]) => ({ ...position, ...size })),
      NEW_WIDGET,
    );
  }

  removeWidgets(isRemoved: (widget: WidgetDefinition) => boolean): void {
    const widgets = this.content.widgets.filter((widget) => !isRemoved(widget));
    const left = new Set(widgets.map(({ id }) => id));
    const slots = this.content.slots.map((slot) => slot.filter((id) => left.has(id)));
    this.#now = { ...this.#now, content: { ...this.content, widgets, slots } };
  }

  moveWidgets(places: Places): void {
    this.#places.move(places);
  }

  /** Moves a widget into a tab, or to the dashboard's own grid. Returns all groups of tabs. */
  moveToTab(widgetId: number, tab: TabPlace | null, place: GridArea): DashboardAnswer {
    this.#places.keepTab(widgetId, tab);
    this.moveWidgets(new Map([[widgetId, place]]));
    this.#now = { ...this.#now, content: placeInTabs(this.content, new Map([[widgetId, tab]])) };
    const groupIds = this.content.widgets.filter(isTabGroup).map((group) => group.id);
    const isGroup = (widget: WidgetAnswer) => groupIds.includes(widget.id);
    return { sid: this.sid, widgets: this.describe().widgets?.filter(isGroup) ?? [] };
  }

  /** The position of each widget on the viewer's grid. */
  get places() {
    return this.#places.list(this.content);
  }

  #takeFilters(filters: Partial<Now>): DashboardAnswer {
    const widgetIds = this.content.widgets.map(({ id }) => id);
    return this.#take({ ...this.#now, ...filters }, widgetIds, { subAction: "applyFilters" });
  }

  /** The content with the display properties that users have changed, because some of these affect charts. */
  get #displayed(): DashboardContent {
    const display = (widget: WidgetDefinition): WidgetDefinition => {
      const { properties } = this.changesOf(widget.id);
      return properties
        ? { ...widget, properties: { ...widget.properties, ...properties } }
        : widget;
    };
    return { ...this.content, widgets: this.content.widgets.map(display) };
  }

  get #shown(): OpenedDashboard {
    const makeContent = () => arrangeGrids(this.#displayed, this.changesOf);
    return { ...this.#saved, makeContent };
  }

  #answerWidget(widgetId: number, now: Now): DashboardAnswer {
    const answer = this.#take(now, [widgetId]);
    if (answer.errorMessage) return answer;
    const { widgets: [widget, ...otherWidgets] = [] } = answer;
    if (!widget) return { errorMessage: "This widget is not on the dashboard any more." };
    return { ...widget, sid: this.sid, ...(otherWidgets.length > 0 && { otherWidgets }) };
  }

  /** Applies the new state, unless the server can't show its figures. */
  #take(
    now: Now,
    widgetIds: readonly number[],
    fields: Readonly<Record<string, string>> = {},
  ): DashboardAnswer {
    const before = this.#now;
    this.#now = now;
    const answer = updateDashboard(this.#state.company, this.#shown, {
      ...this.#write(now, { widgetIds: JSON.stringify(widgetIds), ...fields }),
      previousFields: this.#write(before).fields,
    });
    if (answer.errorMessage) this.#now = before;
    return answer.errorMessage ? answer : this.#describe(answer);
  }

  #describe({ widgets = [], filterList, ...others }: DashboardAnswer) {
    return {
      ...others,
      filterList: this.rules.explain(filterList),
      widgets: widgets.map(this.#describeWidget),
    };
  }

  readonly #describeWidget = (widget: WidgetAnswer): WidgetAnswer => {
    const definition = this.content.widgets.find(({ id }) => id === widget.id);
    const pageSize = definition && isDataWidget(definition) ? readPageSize(definition, {}) : 0;
    const changes = this.changesOf(widget.id);
    const message = (definition && getFailureMessage(definition)) ?? widget.message;
    const filters = this.rules.explain(widget.filters, widget.id);
    const described = describeWidget(
      { ...widget, filters, message },
      changes,
      pageSize,
      this.ownFiguresOf(widget.id),
    );
    const { setups = [] } = this.lookAt(widget.id) ?? {};
    return describeColumns(described, definition, changes, setups);
  };

  #write(now: Now, more?: Readonly<Record<string, string>>): DashboardRequest {
    return writeRequest(this.sid, this.#state, this.#session, now, more);
  }
}

function readSavedFilters(look: SampleDashboard["openingFields"] = {}): Fields | undefined {
  const saved = look.workspaceFilters ?? look.filterSelections;
  return saved === undefined ? undefined : toFields(parseJson(saved));
}
