import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readObject, readText, readTextOrNumber } from "../../../shared/core/readers.ts";
import { isTranslationOf } from "../../../shared/text/serverTexts.ts";
import { ListPicker, type PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import { Panel } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import { getWidgetTypeConfig, type WidgetTypeConfig } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetDialog } from "../DialogCard.ts";
import { hasGridTypeSetting } from "../ribbon/availableDialogs.ts";
import { addChartTypeStep, listChartTypes } from "./chartTypes.ts";
import { createBatchUpdateFields, propertiesUpdateAction } from "./createBatchUpdateFields.ts";
import { type GridType, listGridTypes } from "./gridTypes.ts";

/**
 * The dialog for the prices with which a widget's figures are calculated, and for the types of its grid and
 * chart.
 */
export class SettingsDialog implements WidgetDialog {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #gridTypes: readonly GridType[];
  readonly #initialSelections: readonly (PickerOption | undefined)[];
  readonly name = "settingsDialogContainer";
  readonly panel = new Panel(this);
  readonly widget: Widget;
  readonly pricePicker: ListPicker;
  readonly gridTypePicker: ListPicker;
  readonly chartTypePicker: ListPicker;

  constructor(app: App, dashboard: Dashboard, widget: Widget) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.widget = widget;
    this.#gridTypes = this.#listGridTypes();
    this.pricePicker = this.#createPricePicker();
    this.gridTypePicker = this.#createGridTypePicker();
    this.chartTypePicker = new ListPicker(this.panel, {
      name: "showChartTypePicker",
      label: app.texts.GRAPH_VIEW,
      options: listChartTypes(app, widget),
      initialSelection: readTextOrNumber(widget.properties?.showChartType),
    });
    this.#initialSelections = this.#allPickers.map(({ selection }) => selection);
    observeFields(this);
  }

  get visiblePickers(): readonly ListPicker[] {
    return this.#allPickers.filter(({ options }) => options.length > 0);
  }

  get isChanged(): boolean {
    return this.#allPickers.some((picker) => this.#isPickerChanged(picker));
  }

  /**
   * Applies the changed settings. The server stores a new type of the grid itself, but later requests must
   * repeat the other settings.
   */
  async apply(): Promise<boolean> {
    const { properties: before } = this.widget;
    const appliedEquiv = this.pricePicker.selection?.value;
    const axes = this.#newGridAxes;
    const isNewChart = this.#isPickerChanged(this.chartTypePicker);
    const showChartType = this.chartTypePicker.selection?.value;
    const actions = [
      ...(axes ? [{ subAction: "switchGridType", ...axes }] : []),
      ...(isNewChart ? [propertiesUpdateAction({ showChartType })] : []),
    ];
    const isDone = await this.#dashboard.update(this.widget, {
      // Also send prices that the user has not changed. The widget then has its own prices, and no longer
      // uses those of the dashboard.
      ...(appliedEquiv !== undefined && { parameters: { appliedEquiv } }),
      fields: { ...axes, ...(actions.length > 0 && createBatchUpdateFields(...actions)) },
      isStoredByServer: axes !== undefined,
    });
    if (isDone && isNewChart) addChartTypeStep(this.#dashboard, this.widget, before);
    return isDone;
  }

  get #allPickers(): readonly ListPicker[] {
    return [this.pricePicker, this.gridTypePicker, this.chartTypePicker];
  }

  #isPickerChanged(picker: ListPicker): boolean {
    return picker.selection !== this.#initialSelections[this.#allPickers.indexOf(picker)];
  }

  get #newGridAxes() {
    if (!this.#isPickerChanged(this.gridTypePicker)) return undefined;
    const chosen = this.#gridTypes[Number(this.gridTypePicker.selection?.value)];
    return chosen && { columnsGroupedBy: chosen.colAxis, rowsGroupedBy: chosen.rowAxis };
  }

  get #widgetTypeConfig(): WidgetTypeConfig | undefined {
    return getWidgetTypeConfig(this.#app.session.response?.widgetTypeConfigs, this.widget.kind);
  }

  #listGridTypes(): readonly GridType[] {
    const config = this.#widgetTypeConfig;
    if (!hasGridTypeSetting(config)) return [];
    return listGridTypes(
      config?.availableGroupViews ?? [],
      this.widget.showsKeyMembers,
      this.#app.texts,
    );
  }

  #createGridTypePicker(): ListPicker {
    const { columnsGroupedBy, rowsGroupedBy } = this.widget.properties ?? {};
    const [columns, rows] = [columnsGroupedBy, rowsGroupedBy].map(readTextOrNumber);
    const present = this.#gridTypes.findIndex(
      ({ colAxis, rowAxis }) => colAxis === columns && rowAxis === rows,
    );
    return new ListPicker(this.panel, {
      name: "gridTypeListPicker",
      label: this.#app.texts.GRID_TYPE,
      options: this.#gridTypes.map(({ viewTitle }, index) => ({
        text: viewTitle,
        value: `${index}`,
      })),
      initialSelection: `${Math.max(0, present)}`,
    });
  }

  #createPricePicker(): ListPicker {
    const isOffered = Boolean(this.#widgetTypeConfig?.toolkitSubsectionConfigs?.equiv);
    const options = isOffered ? this.#listPrices() : [];
    const label = this.widget.context?.equivLabel;
    const [none] = options;
    // Search the values first, because the text of an option can be the same as the value of another one.
    const named =
      options.find(({ value }) => value === label) ?? options.find(({ text }) => text === label);
    const present = isTranslationOf("IDS_MOD_EQUIV_NONE", label) ? none : named;
    return new ListPicker(this.panel, {
      name: "equivListPicker",
      label: this.#app.texts.EQUIVALENT,
      options,
      initialSelection: present?.value,
    });
  }

  #listPrices(): readonly PickerOption[] {
    const { texts } = this.#app;
    const equivs = readPrices(this.#dashboard.description.equivs) ?? [];
    return [
      { text: texts.EQUIV_NONE, value: texts.EQUIV_NONE_VALUE },
      ...equivs.map(({ name, description = name }) => ({ text: description, value: name })),
    ];
  }
}

const readPrices = readList(
  readObject<{ readonly name: string; readonly description?: string }>(
    { name: readText, description: readText },
    "name",
  ),
);
