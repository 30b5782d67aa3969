import { observeFields } from "../../../shared/core/observeFields.ts";
import { readTextOrNumber } from "../../../shared/core/readers.ts";
import { ListPicker } from "../../../shared/ui/choices/ListPicker.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { canEditWidgetFilters } from "../../filters/canEditWidgetFilters.ts";
import { supportsAdvancedMode } from "../../widget-dialogs/advancedMode.ts";
import { DateDialog } from "../../widget-dialogs/dates/DateDialog.ts";
import type { ListedSetup } from "../../widget-dialogs/dates/DateSetup.ts";
import { GROUP_BYS_FEATURE, GroupByDialog } from "../../widget-dialogs/groups/GroupByDialog.ts";
import { MeasuresDialog } from "../../widget-dialogs/measures/MeasuresDialog.ts";
import { addChartTypeStep, listChartTypes } from "../../widget-dialogs/settings/chartTypes.ts";
import {
  createBatchUpdateFields,
  propertiesUpdateAction,
} from "../../widget-dialogs/settings/createBatchUpdateFields.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Anchor } from "../../widgets/WidgetHost.ts";
import type { InteractionCard } from "../Interaction.ts";
import { canSearchMembers, MemberSearch } from "../search/MemberSearch.ts";
import { createWidgetSearchPurpose } from "../search/SearchPurpose.ts";
import { DateForm } from "./DateForm.ts";
import { describeDateSetups } from "./dateSetups.ts";
import { listWidgetSettings, type WidgetSetting } from "./listWidgetSettings.ts";
import type { MenuItemId } from "./menuItems.ts";
import { readTooltipData } from "./tooltipData.ts";
import type { WidgetAlert } from "./WidgetAlert.ts";
import { WidgetMenu } from "./WidgetMenu.ts";

/**
 * The card that opens when the user taps a widget. The first page has the widget's menu and settings. Each
 * editor for a setting is another page.
 */
export class WidgetCard implements InteractionCard, PanelPage {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly name = "widgetInfo";
  readonly widget: Widget;
  /** The element or position that the user has tapped. The card opens beside it. */
  readonly anchor: Anchor;
  readonly panel = new Panel(this);
  readonly menu: WidgetMenu;
  /** The alert that has led the user to the dashboard, if it is about this widget. */
  readonly alert: WidgetAlert | undefined;
  /** The field for the type of the chart. Undefined if the user can't change it. */
  readonly chartTypePicker: ListPicker | undefined;
  /** The chart type that was last sent to the server. At first, the one of the widget. */
  #appliedChartType: string | undefined;

  constructor(app: App, dashboard: Dashboard, widget: Widget, anchor: Anchor) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.widget = widget;
    this.anchor = anchor;
    const { alert } = dashboard.interaction;
    this.alert = alert?.widgetId === widget.id ? alert : undefined;
    void this.alert?.loadCriteria();
    this.menu = new WidgetMenu(app, dashboard, widget);
    this.chartTypePicker = this.#makeChartTypePicker();
    this.#appliedChartType = this.chartTypePicker?.selection?.value;
    observeFields(this);
  }

  get title(): string {
    const { title } = readTooltipData(this.widget.tooltipData) ?? {};
    return title || this.widget.title || this.#app.texts.IDS_BTN_SHOW_DETAILS_D;
  }

  get settings(): readonly WidgetSetting[] {
    return listWidgetSettings(this.widget, this.#app.texts, this.#hasDateSetups);
  }

  /** The dates of the widget. Only for servers with the feature `newDateSetup`. */
  get dateSetups(): readonly ListedSetup[] {
    return describeDateSetups(this.widget, this.#app.texts, this.#dashboard.features);
  }

  get isChanged(): boolean {
    return this.chartTypePicker?.selection?.value !== this.#appliedChartType;
  }

  get canSearchMembers(): boolean {
    return canSearchMembers(this.widget, this.#dashboard);
  }

  openMemberSearch(): void {
    const by = this.widget.firstBy;
    if (!by) return;
    const purpose = createWidgetSearchPurpose(this.widget, this.#dashboard, by);
    const search = new MemberSearch(this.#app, this.#dashboard, this.widget, purpose, this);
    search.picker.header.openOrSubmitSearch();
    this.panel.openPage(search);
  }

  /**
   * Returns a function that opens the editor of a setting. Undefined if the user can't change this setting.
   */
  createEditorOpener({ name }: WidgetSetting): (() => void) | undefined {
    if (name === "filtersBtn") return this.#canChangeFilters ? this.openFilterPanel : undefined;
    if (name === "groupByBtn") return this.#canChangeGroupBys ? this.openGroupByEditor : undefined;
    if (name === "measuresField")
      return this.#canChangeMeasures ? this.openMeasuresEditor : undefined;
    const isDate = name === "startDate" || name === "endDate";
    if (!isDate || !this.#canChangeDates) return undefined;
    return () => this.panel.openPage(new DateForm(this.#dashboard, this.widget));
  }

  /**
   * Returns a function that opens the editor of a date setup. Undefined if the user can't change the dates.
   */
  createDateEditorOpener({ index }: ListedSetup): (() => void) | undefined {
    if (!this.#canChangeDates) return undefined;
    const { panel, widget } = this;
    return () =>
      panel.openPage(new DateDialog(this.#app, this.#dashboard, widget, { panel, index }));
  }

  async openFilterPanel(): Promise<void> {
    await this.#closeAndApplyChartType();
    this.#dashboard.interaction.openFilterPanel({ widget: this.widget });
  }

  openMeasuresEditor(): void {
    const { panel, widget } = this;
    panel.openPage(new MeasuresDialog(this.#app, this.#dashboard, widget, { panel }));
  }

  openGroupByEditor(): void {
    const { panel, widget } = this;
    panel.openPage(new GroupByDialog(this.#app, this.#dashboard, widget, { panel }));
  }

  /**
   * Returns true at once, so that the card closes without waiting for the server. On another page of the
   * card, waits, because the changes on that page are applied after the chart type.
   */
  apply(): boolean | Promise<boolean> {
    const isApplied = this.#applyChartType();
    return this.panel.currentPage === this || isApplied;
  }

  async runMenuItem(id: MenuItemId): Promise<void> {
    await this.#closeAndApplyChartType();
    this.#dashboard.interaction.knowledge.deselectMember();
    await this.menu.runItem(id);
  }

  /** Closes the card, and applies a changed chart type, as a tap beside the card does. */
  async #closeAndApplyChartType(): Promise<void> {
    this.panel.close();
    if (this.isChanged) await this.#applyChartType();
  }

  get #hasDateSetups(): boolean {
    return this.#dashboard.features.hasFeature("newDateSetup");
  }

  get #canChangeFilters(): boolean {
    return (
      this.widget.properties?.showFiltersIcon === true && canEditWidgetFilters(this.#dashboard)
    );
  }

  get #canChangeGroupBys(): boolean {
    const isFree = !this.#dashboard.isReadOnly && !this.#dashboard.disabledActions.drilling;
    return isFree && supportsAdvancedMode(this.#dashboard, GROUP_BYS_FEATURE);
  }

  get #canChangeMeasures(): boolean {
    const { disabledActions, isExplored, isReadOnly } = this.#dashboard;
    const isFree = !isReadOnly && !disabledActions.drilling;
    return isFree && (isExplored || this.widget.allowViewerMeasureSelection === true);
  }

  get #canChangeDates(): boolean {
    const { disabledActions, isReadOnly } = this.#dashboard;
    const isFree = !isReadOnly && !disabledActions.dateChange;
    const isAllowed = this.widget.properties?.showDateIcon === true;
    return isFree && isAllowed;
  }

  #makeChartTypePicker(): ListPicker | undefined {
    const { texts } = this.#app;
    const { features, isReadOnly } = this.#dashboard;
    const options = listChartTypes(this.#app, this.widget);
    const canChange = features.hasFeature("supportsBatchDashboardPropertiesUpdate");
    if (!canChange || isReadOnly || options.length === 0) return undefined;
    return new ListPicker(this.panel, {
      name: "showChartTypePickerPanel",
      label: texts.GRAPH_VIEW,
      options,
      initialSelection: readTextOrNumber(this.widget.properties?.showChartType),
      changesOnDismiss: "wait",
    });
  }

  async #applyChartType(): Promise<boolean> {
    const { properties: previousProperties } = this.widget;
    const newType = this.chartTypePicker?.selection?.value;
    const previousType = this.#appliedChartType;
    this.#appliedChartType = newType;
    const fields = createBatchUpdateFields(propertiesUpdateAction({ showChartType: newType }));
    const isDone = await this.#dashboard.update(this.widget, { fields });
    if (!isDone) {
      this.#appliedChartType = previousType;
      return false;
    }
    addChartTypeStep(this.#dashboard, this.widget, previousProperties);
    return true;
  }
}
