import type { JsonObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Panel } from "../../shared/ui/panel/Panel.ts";
import type { App } from "../app/App.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { type FilterContext, FilterPanel } from "../filters/FilterPanel.ts";
import { Knowledge } from "../knowledge/Knowledge.ts";
import type { KnowledgeTab } from "../knowledge/KnowledgePanel.ts";
import { DialogCard } from "../widget-dialogs/DialogCard.ts";
import { GroupsDialog } from "../widget-dialogs/groups/GroupsDialog.ts";
import { Ribbon } from "../widget-dialogs/ribbon/Ribbon.ts";
import type { MapAnchor, MapSelection } from "../widgets/MapSelection.ts";
import type { TappedMember } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor, DisabledActions, FilterToSearch } from "../widgets/WidgetHost.ts";
import { MarkedDates } from "./dates/MarkedDates.ts";
import { HeaderCard } from "./header/HeaderCard.ts";
import { MapSelectionPrompt } from "./map/MapSelectionPrompt.ts";
import { MemberCard } from "./member/MemberCard.ts";
import { SelectedRows } from "./rows/SelectedRows.ts";
import { MemberSearch } from "./search/MemberSearch.ts";
import { filterSearchPurpose, widgetSearchPurpose } from "./search/purposes.ts";
import { Spawning } from "./spawn/Spawning.ts";
import type { ToolbarSelection } from "./toolbar/ToolbarSelection.ts";
import { toolbarStates } from "./toolbar/toolbarStates.ts";
import { WidgetAlert } from "./widget/WidgetAlert.ts";
import { WidgetCard } from "./widget/WidgetCard.ts";

/** A card, dialog or side panel that is open over the dashboard. */
export interface InteractionCard {
  /** The widget that the card describes. The card closes when this widget is removed from the dashboard. */
  readonly widget?: Widget;
  readonly panel: Panel;
}

export type CardKind<Card extends InteractionCard> = abstract new (...given: never[]) => Card;

/**
 * Manages the cards and pages that the user opens in a dashboard, and the current selection. Only one card is
 * open at a time.
 */
export class Interaction {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** The alert from which the user has opened the dashboard. */
  readonly alert: WidgetAlert | undefined;
  /** The card that was opened last. It may already be closed. */
  card: InteractionCard | undefined = undefined;
  readonly dates: MarkedDates;
  readonly knowledge: Knowledge;
  /** The rows that the user selected last. Their `count` is 0 once they are no longer selected. */
  rows: SelectedRows | undefined = undefined;
  readonly spawning: Spawning;
  readonly ribbon: Ribbon;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    const { closed, events, widgetAlert } = dashboard;
    this.alert = widgetAlert && new WidgetAlert(app, widgetAlert, closed);
    this.dates = new MarkedDates(dashboard);
    this.knowledge = new Knowledge(app, dashboard);
    this.spawning = new Spawning(app, dashboard);
    this.ribbon = new Ribbon(app, dashboard);
    observeFields(this);
    // These listeners are never removed, because this object exists as long as the dashboard.
    events.on("widgettap", this.openWidgetCard);
    events.on("membertap", this.openMemberCard);
    events.on("headertap", this.openHeaderCard);
    events.on("groupbytap", this.openGroups);
    events.on("membersearch", this.openMemberSearch);
    events.on("gridrowselected", this.updateSelectedRows);
    events.on("mapselection", this.openMapSelection);
    closed.addEventListener("abort", () => this.card?.panel.discardAndClose());
  }

  /**
   * The selected dates or rows. While there is a selection, its toolbar replaces the one of the dashboard.
   */
  get selection(): ToolbarSelection | undefined {
    return [this.dates, this.rows].find((choice) => choice && choice.count > 0);
  }

  get disabled(): DisabledActions {
    return toolbarStates[this.selection?.state ?? "none"];
  }

  /** The dashboard's widgets, or a page that replaces them. */
  get page(): "dashboardView" | "selectedDateRanges" | "spawnedWidgetView" {
    if (this.spawning.spawned) return "spawnedWidgetView";
    return this.dates.pageHost ? "selectedDateRanges" : "dashboardView";
  }

  /**
   * What the back button does now: go back in the open card, close the page that replaces the widgets, or
   * clear the selection. If undefined, it leaves the dashboard.
   */
  get backAction(): (() => void) | undefined {
    if (this.openCard) return this.openCard.panel.handleBackGesture;
    if (this.page === "spawnedWidgetView") return this.spawning.close;
    return this.page === "selectedDateRanges" ? this.dates.closePage : this.selection?.clear;
  }

  /** Returns the open card if it has this class. */
  findOpenCard<Card extends InteractionCard>(Kind: CardKind<Card>): Card | undefined {
    return this.openCard instanceof Kind ? this.openCard : undefined;
  }

  get openCard(): InteractionCard | undefined {
    return this.card?.panel.isOpen ? this.card : undefined;
  }

  openFilters(context: FilterContext = {}): void {
    this.show(new FilterPanel(this.#app, this.#dashboard, context));
    void this.#app.home.help.showTopicOnFirstVisit("filters");
  }

  async openKnowledge(tab?: KnowledgeTab): Promise<void> {
    const panel = await this.knowledge.open(tab);
    if (!panel) return;
    this.show(panel);
    // This help topic describes notes about dashboards. It can't be loaded offline.
    const isHelpful =
      this.knowledge.tabs.includes("dashboardInfoTab") && !this.#dashboard.isOffline;
    if (isHelpful) void this.#app.home.help.showTopicOnFirstVisit("kman");
  }

  openWidgetCard(widget: Widget, anchor: Anchor): void {
    this.show(new WidgetCard(this.#app, this.#dashboard, widget, anchor));
  }

  openDialog(...dialog: ConstructorParameters<typeof DialogCard>): void {
    this.show(new DialogCard(...dialog));
  }

  openGroups(widget: Widget, anchor: Anchor, bys?: readonly JsonObject[]): void {
    const options = bys && { bys };
    this.openDialog(new GroupsDialog(this.#app, this.#dashboard, widget, options), anchor);
  }

  openMemberCard(widget: Widget, member: TappedMember, anchor: Anchor): void {
    // Leave out outdated figures, because the card isn't updated when the new ones arrive.
    const isOver = this.#dashboard.isOutdated(widget);
    const told = isOver ? { ...member, dataFields: [] } : member;
    this.show(new MemberCard(this.#dashboard, widget, told, anchor, this));
    this.knowledge.selectMember(widget, member);
  }

  openHeaderCard(widget: Widget, header: JsonObject, anchor: Anchor): void {
    this.show(new HeaderCard(this.#dashboard, widget, header, anchor));
  }

  /** Without `filter`, searches for the members by which the widget is grouped. */
  openMemberSearch(widget: Widget, anchor: Anchor, filter?: FilterToSearch): void {
    const by = widget.firstBy ?? {};
    const purpose = filter
      ? filterSearchPurpose(filter.item, this.#dashboard, filter.isReadOnly)
      : widgetSearchPurpose(widget, this.#dashboard, by);
    this.show(new MemberSearch(this.#app, this.#dashboard, widget, purpose, { anchor }));
  }

  /** Shows the members in the selected area of a map, and what the user can do with them. */
  async openMapSelection(
    widget: Widget,
    selection: MapSelection,
    anchor: MapAnchor,
  ): Promise<void> {
    const prompt = new MapSelectionPrompt(this.#app, this.#dashboard, widget, selection, anchor);
    if (await prompt.load()) this.show(prompt);
  }

  /** Replaces the dashboard's toolbar if the user has selected rows in this grid. */
  updateSelectedRows(widget: Widget): void {
    const rows = new SelectedRows(this.#dashboard, widget);
    // Grids also report their focused row, which doesn't count as selected.
    if (rows.count > 0 && this.rows?.widget !== widget) this.rows = rows;
  }

  /** Opens a card. Closes the previous one, and discards its changes. */
  show(card: InteractionCard): void {
    this.card?.panel.discardAndClose();
    this.card = card;
  }

  /** Closes the card and the page that show details of the widget's outdated figures. */
  onWidgetOutdated(widget: Widget): void {
    if (this.findOpenCard(MemberCard)?.widget === widget) this.card?.panel.discardAndClose();
    if (this.spawning.spawned?.source === widget) this.spawning.close();
  }

  /** Closes the card of a widget that is no longer part of the dashboard, and drops its selected rows. */
  onWidgetRemoved(widget: Widget): void {
    if (this.rows?.widget === widget) this.rows = undefined;
    if (this.card?.widget === widget) this.card.panel.closeAfterApplying();
  }
}
