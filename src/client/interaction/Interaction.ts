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
import type { MapSelection, MarkedPlace } from "../widgets/MapSelection.ts";
import type { TappedMember } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { Anchor, Disabled, FilterToSearch } from "../widgets/WidgetHost.ts";
import { MarkedDates } from "./dates/MarkedDates.ts";
import { HeaderCard } from "./header/HeaderCard.ts";
import { SelectionPrompt } from "./map/SelectionPrompt.ts";
import { MemberCard } from "./member/MemberCard.ts";
import { ChosenRows } from "./rows/ChosenRows.ts";
import { MemberSearch } from "./search/MemberSearch.ts";
import { searchFilter, searchWidget } from "./search/purposes.ts";
import { Spawning } from "./spawn/Spawning.ts";
import type { Choice } from "./toolbar/Choice.ts";
import { toolbarStates } from "./toolbar/toolbarStates.ts";
import { WidgetAlert } from "./widget/WidgetAlert.ts";
import { WidgetCard } from "./widget/WidgetCard.ts";

/** What is open over the dashboard. */
export interface InteractionCard {
  /** The one that it is about, and without which it has no meaning. */
  readonly widget?: Widget;
  readonly panel: Panel;
}

/** The class of a card. */
export type CardKind<Card extends InteractionCard> = abstract new (...given: never[]) => Card;

/** What the user is doing with the widgets of one open dashboard. There is one card at a time. */
export class Interaction {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** The alert that led to the dashboard. */
  readonly alert: WidgetAlert | undefined;
  /** The one that was opened last. It may be closed already. */
  card: InteractionCard | undefined = undefined;
  readonly dates: MarkedDates;
  readonly knowledge: Knowledge;
  /** Of the grid in which rows were chosen last. */
  rows: ChosenRows | undefined = undefined;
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
    // Both last as long as the dashboard.
    events.on("widgettap", this.openWidgetCard);
    events.on("membertap", this.openMemberCard);
    events.on("headertap", this.openHeaderCard);
    events.on("groupbytap", this.openGroups);
    events.on("membersearch", this.openMemberSearch);
    events.on("gridrowselected", this.followChosenRows);
    events.on("mapselection", this.askAboutArea);
    closed.addEventListener("abort", () => this.card?.panel.leave());
  }

  /** What is chosen in the dashboard, and so has a toolbar in place of the dashboard's own. */
  get choice(): Choice | undefined {
    return [this.dates, this.rows].find((choice) => choice && choice.count > 0);
  }

  get disabled(): Disabled {
    return toolbarStates[this.choice?.state ?? "none"];
  }

  /** What is shown in place of the widgets, under the names of the pages. */
  get page(): "dashboardView" | "selectedDateRanges" | "spawnedWidgetView" {
    if (this.spawning.spawned) return "spawnedWidgetView";
    return this.dates.pageHost ? "selectedDateRanges" : "dashboardView";
  }

  /**
   * What back does before it leaves the dashboard: it leads back in the card or closes it, then
   * what the toolbar is for.
   */
  get wayBack(): (() => void) | undefined {
    if (this.openCard) return this.openCard.panel.goBack;
    if (this.page === "spawnedWidgetView") return this.spawning.close;
    return this.page === "selectedDateRanges" ? this.dates.closePage : this.choice?.clear;
  }

  /** The open card, if it is one of this kind. */
  cardOf<Card extends InteractionCard>(Kind: CardKind<Card>): Card | undefined {
    return this.openCard instanceof Kind ? this.openCard : undefined;
  }

  get openCard(): InteractionCard | undefined {
    return this.card?.panel.isOpen ? this.card : undefined;
  }

  openFilters(context: FilterContext = {}): void {
    this.show(new FilterPanel(this.#app, this.#dashboard, context));
    void this.#app.home.help.visit("filters");
  }

  async openKnowledge(tab?: KnowledgeTab): Promise<void> {
    const panel = await this.knowledge.open(tab);
    if (!panel) return;
    this.show(panel);
    // The help lies on the server, and is about what people write on dashboards.
    const isHelpful =
      this.knowledge.tabs.includes("dashboardInfoTab") && !this.#dashboard.isOffline;
    if (isHelpful) void this.#app.home.help.visit("kman");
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
    // Figures from before a filter would stay on the card when the new ones have come.
    const isOver = this.#dashboard.isOutdated(widget);
    const told = isOver ? { ...member, dataFields: [] } : member;
    this.show(new MemberCard(this.#dashboard, widget, told, anchor, this));
    this.knowledge.selectMember(widget, member);
  }

  openHeaderCard(widget: Widget, header: JsonObject, anchor: Anchor): void {
    this.show(new HeaderCard(this.#dashboard, widget, header, anchor));
  }

  /** Looks for members of one of the widget's filters, or of what the widget is grouped by. */
  openMemberSearch(widget: Widget, anchor: Anchor, filter?: FilterToSearch): void {
    const by = widget.firstBy ?? {};
    const purpose = filter
      ? searchFilter(filter.item, this.#dashboard, filter.isReadOnly)
      : searchWidget(widget, this.#dashboard, by);
    this.show(new MemberSearch(this.#app, this.#dashboard, widget, purpose, { anchor }));
  }

  /** What lies in the marked part of a map, and what can be done with it. */
  async askAboutArea(widget: Widget, selection: MapSelection, anchor: MarkedPlace): Promise<void> {
    const prompt = new SelectionPrompt(this.#app, this.#dashboard, widget, selection, anchor);
    if (await prompt.load()) this.show(prompt);
  }

  /** Follows the grid in which rows are chosen, from the first one on. */
  followChosenRows(widget: Widget): void {
    const rows = new ChosenRows(this.#dashboard, widget);
    // A grid also reports the row that the server leads to.
    if (rows.count > 0 && this.rows?.widget !== widget) this.rows = rows;
  }

  /** Takes the place of the card that may be open. */
  show(card: InteractionCard): void {
    this.card?.panel.leave();
    this.card = card;
  }

  /** The widget's figures are over, and with them what was opened to tell more of one of them. */
  outdate(widget: Widget): void {
    if (this.cardOf(MemberCard)?.widget === widget) this.card?.panel.leave();
    if (this.spawning.spawned?.source === widget) this.spawning.close();
  }

  /** The widget is no longer part of the dashboard, and its card says nothing true any more. */
  forget(widget: Widget): void {
    if (this.rows?.widget === widget) this.rows = undefined;
    if (this.card?.widget === widget) this.card.panel.finish();
  }
}
