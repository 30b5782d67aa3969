import type { JsonObject } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Panel } from "../../shared/ui/panel/Panel.ts";
import type { App } from "../app/App.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { type FilterContext, FilterPanel } from "../filters/FilterPanel.ts";
import { Knowledge } from "../knowledge/Knowledge.ts";
import type { KnowledgeTab } from "../knowledge/KnowledgePanel.ts";
import { DialogCard } from "../widget-dialogs/DialogCard.ts";
import { GroupByDialog } from "../widget-dialogs/groups/GroupByDialog.ts";
import { Ribbon } from "../widget-dialogs/ribbon/Ribbon.ts";
import type { MapAnchor, MapSelection } from "../widgets/MapSelection.ts";
import type { TappedMember } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor, DisabledActions, FilterToSearch } from "../widgets/WidgetHost.ts";
import { SelectedDates } from "./dates/SelectedDates.ts";
import { HeaderCard } from "./header/HeaderCard.ts";
import { MapSelectionPrompt } from "./map/MapSelectionPrompt.ts";
import { MemberCard } from "./member/MemberCard.ts";
import { SelectedRows } from "./rows/SelectedRows.ts";
import { MemberSearch } from "./search/MemberSearch.ts";
import { createFilterSearchPurpose, createWidgetSearchPurpose } from "./search/SearchPurpose.ts";
import { MemberGrid } from "./spawn/MemberGrid.ts";
import { disabledDuringSelection } from "./toolbar/disabledDuringSelection.ts";
import type { ToolbarSelection } from "./toolbar/ToolbarSelection.ts";
import { WidgetAlert } from "./widget/WidgetAlert.ts";
import { WidgetCard } from "./widget/WidgetCard.ts";

/** A card, dialog or side panel that the user has opened over the dashboard. */
export interface InteractionCard {
  /** The widget that the card is about. The card closes when this widget is removed from the dashboard. */
  readonly widget?: Widget;
  readonly panel: Panel;
}

export type CardClass<Card extends InteractionCard> = abstract new (...parameters: never[]) => Card;

/**
 * Manages the cards and pages that the user opens in a dashboard, and what the user has selected in it. Only
 * one card is open at a time.
 */
export class Interaction {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** The alert that has led the user to the dashboard. */
  readonly alert: WidgetAlert | undefined;
  /** The card that was opened last. It may already be closed. */
  lastCard: InteractionCard | undefined = undefined;
  readonly selectedDates: SelectedDates;
  readonly knowledge: Knowledge;
  /**
   * The last rows that the user has selected in a grid. Their `count` is 0 when they are no longer selected.
   */
  selectedRows: SelectedRows | undefined = undefined;
  readonly memberGrid: MemberGrid;
  readonly ribbon: Ribbon;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    const { closed, events, widgetAlert } = dashboard;
    this.alert = widgetAlert && new WidgetAlert(app, widgetAlert, closed);
    this.selectedDates = new SelectedDates(dashboard);
    this.knowledge = new Knowledge(app, dashboard);
    this.memberGrid = new MemberGrid(app, dashboard);
    this.ribbon = new Ribbon(app, dashboard);
    observeFields(this);
    // These listeners are never removed, because this object exists as long as the dashboard.
    events.on("widgettap", this.openWidgetCard);
    events.on("membertap", this.openMemberCard);
    events.on("headertap", this.openHeaderCard);
    events.on("groupbytap", this.openGroupByDialog);
    events.on("membersearch", this.openMemberSearch);
    events.on("gridrowselected", this.showRowToolbar);
    events.on("mapselection", this.openMapSelectionPrompt);
    closed.addEventListener("abort", () => this.lastCard?.panel.discardAndClose());
  }

  /**
   * The selected dates or rows. While something is selected, the toolbar for the selection replaces the one
   * of the dashboard.
   */
  get selection(): ToolbarSelection | undefined {
    return [this.selectedDates, this.selectedRows].find(
      (candidate) => candidate && candidate.count > 0,
    );
  }

  get disabledActions(): DisabledActions {
    return disabledDuringSelection[this.selection?.kind ?? "none"];
  }

  /**
   * The page that the user sees: the dashboard's widgets, the comparison of selected dates, or a grid of
   * members.
   */
  get visiblePage(): "dashboardView" | "selectedDateRanges" | "spawnedWidgetView" {
    if (this.memberGrid.content) return "spawnedWidgetView";
    return this.selectedDates.comparisonHost ? "selectedDateRanges" : "dashboardView";
  }

  /**
   * What the back button does: go back in the open card, close the page that replaces the widgets, or clear
   * the selection. If undefined, the button leaves the dashboard.
   */
  get backAction(): (() => void) | undefined {
    if (this.currentCard) return this.currentCard.panel.handleBackGesture;
    if (this.visiblePage === "spawnedWidgetView") return this.memberGrid.close;
    return this.visiblePage === "selectedDateRanges"
      ? this.selectedDates.closeComparison
      : this.selection?.clear;
  }

  /** Returns the open card if it has this class. */
  findOpenCard<Card extends InteractionCard>(cardClass: CardClass<Card>): Card | undefined {
    return this.currentCard instanceof cardClass ? this.currentCard : undefined;
  }

  get currentCard(): InteractionCard | undefined {
    return this.lastCard?.panel.isOpen ? this.lastCard : undefined;
  }

  openFilterPanel(context: FilterContext = {}): void {
    this.show(new FilterPanel(this.#app, this.#dashboard, context));
    void this.#app.home.help.showTopicOnFirstVisit("filters");
  }

  async openKnowledgePanel(tab?: KnowledgeTab): Promise<void> {
    const panel = await this.knowledge.createPanel(tab);
    if (!panel) return;
    this.show(panel);
    // The help topic "kman" describes the notes about dashboards. Offline, it can't be loaded.
    const isHelpful =
      this.knowledge.allowedTabs.includes("dashboardInfoTab") && !this.#dashboard.isOffline;
    if (isHelpful) void this.#app.home.help.showTopicOnFirstVisit("kman");
  }

  openWidgetCard(widget: Widget, anchor: Anchor): void {
    this.show(new WidgetCard(this.#app, this.#dashboard, widget, anchor));
  }

  openDialogCard(...cardParameters: ConstructorParameters<typeof DialogCard>): void {
    this.show(new DialogCard(...cardParameters));
  }

  openGroupByDialog(widget: Widget, anchor: Anchor, groupBys?: readonly JsonObject[]): void {
    const options = groupBys && { bys: groupBys };
    this.openDialogCard(new GroupByDialog(this.#app, this.#dashboard, widget, options), anchor);
  }

  openMemberCard(widget: Widget, member: TappedMember, anchor: Anchor): void {
    this.show(new MemberCard(this.#dashboard, widget, member, anchor, this));
    this.knowledge.selectMember(widget, member);
  }

  openHeaderCard(widget: Widget, header: JsonObject, anchor: Anchor): void {
    this.show(new HeaderCard(this.#dashboard, widget, header, anchor));
  }

  /**
   * Opens a search for members of a filter. Without `filter`, these are the members by which the widget is
   * grouped.
   */
  openMemberSearch(widget: Widget, anchor: Anchor, filter?: FilterToSearch): void {
    const groupBy = widget.firstBy ?? {};
    const purpose = filter
      ? createFilterSearchPurpose(filter.item, this.#dashboard, filter.isReadOnly)
      : createWidgetSearchPurpose(widget, this.#dashboard, groupBy);
    this.show(new MemberSearch(this.#app, this.#dashboard, widget, purpose, { anchor }));
  }

  /**
   * Opens a card with the members in the selected area of a map. The user can filter by them, or drill into
   * them.
   */
  async openMapSelectionPrompt(
    widget: Widget,
    selection: MapSelection,
    anchor: MapAnchor,
  ): Promise<void> {
    const prompt = new MapSelectionPrompt(this.#app, this.#dashboard, widget, selection, anchor);
    if (await prompt.loadAreaMembers()) this.show(prompt);
  }

  /** Shows the toolbar for selected rows if the user has selected some in this grid. */
  showRowToolbar(widget: Widget): void {
    const rows = new SelectedRows(this.#dashboard, widget);
    // Grids also report a row that is only focused, and not selected.
    if (rows.count > 0 && this.selectedRows?.widget !== widget) this.selectedRows = rows;
  }

  /** Opens a card. Closes the previous one, and discards the changes in it. */
  show(card: InteractionCard): void {
    this.lastCard?.panel.discardAndClose();
    this.lastCard = card;
  }

  /**
   * Call when the figures of a widget are outdated. Closes the card of a member and the page that show such
   * figures.
   */
  closeOutdatedDetails(widget: Widget): void {
    if (this.findOpenCard(MemberCard)?.widget === widget) this.lastCard?.panel.discardAndClose();
    if (this.memberGrid.content?.source === widget) this.memberGrid.close();
  }

  /** Call when a widget was removed from the dashboard. Closes its card, and forgets its selected rows. */
  forgetRemovedWidget(widget: Widget): void {
    if (this.selectedRows?.widget === widget) this.selectedRows = undefined;
    if (this.lastCard?.widget === widget) this.lastCard.panel.closeAfterPendingApply();
  }
}
