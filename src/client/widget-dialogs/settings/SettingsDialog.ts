import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readObject, readText, readTextOrNumber } from "../../../shared/core/readers.ts";
import { isTranslationOf } from "../../../shared/text/serverTexts.ts";
import { ListPicker, type PickerOption } from "../../../shared/ui/choices/ListPicker.ts";
import { Panel } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import { getWidgetTypeConfig } from "../../connection/WidgetTypeConfigs.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetDialog } from "../DialogCard.ts";
import { offersGridTypes } from "../ribbon/toolkit.ts";
import { batchUpdateFields, propertiesUpdate } from "./batchUpdateFields.ts";
import { listChartTypes, rememberChartType } from "./chartTypes.ts";
import { type GridType, listGridTypes } from "./gridTypes.ts";

/**
 * The dialog for the prices by which a widget's figures are converted, the type of its grid, and the type of
 * its chart.
 */
export class SettingsDialog implements WidgetDialog {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #gridTypes: readonly GridType[];
  readonly #opened: readonly (PickerOption | undefined)[];
  readonly name = "settingsDialogContainer";
  readonly panel = new Panel(this);
  readonly widget: Widget;
  readonly equivs: ListPicker;
  readonly gridTypes: ListPicker;
  readonly chartTypes: ListPicker;

  constructor(app: App, dashboard: Dashboard, widget: Widget) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.widget = widget;
    this.#gridTypes = this.#listGridTypes();
    this.equivs = this.#makeEquivPicker();
    this.gridTypes = this.#makeGridTypePicker();
    this.chartTypes = new ListPicker(this.panel, {
      name: "showChartTypePicker",
      label: app.texts.GRAPH_VIEW,
      data: listChartTypes(app, widget),
      initialSelection: readTextOrNumber(widget.properties?.showChartType),
    });
    this.#opened = this.#pickers.map(({ selection }) => selection);
    observeFields(this);
  }

  get fields(): readonly ListPicker[] {
    return this.#pickers.filter(({ data }) => data.length > 0);
  }

  get isChanged(): boolean {
    return this.#pickers.some((picker) => this.#isChanged(picker));
  }

  /** The server stores the type of the grid. Later requests repeat the other settings. */
  async apply(): Promise<boolean> {
    const { properties: before } = this.widget;
    const appliedEquiv = this.equivs.selection?.value;
    const axes = this.#chosenAxes;
    const isNewChart = this.#isChanged(this.chartTypes);
    const showChartType = this.chartTypes.selection?.value;
    const actions = [
      ...(axes ? [{ subAction: "switchGridType", ...axes }] : []),
      ...(isNewChart ? [propertiesUpdate({ showChartType })] : []),
    ];
    const isDone = await this.#dashboard.update(this.widget, {
      // Also send unchanged prices. If the widget has used the dashboard's prices, they now belong to the
      // widget.
      ...(appliedEquiv !== undefined && { parameters: { appliedEquiv } }),
      fields: { ...axes, ...(actions.length > 0 && batchUpdateFields(...actions)) },
      isKept: axes !== undefined,
    });
    if (isDone && isNewChart) rememberChartType(this.#dashboard, this.widget, before);
    return isDone;
  }

  get #pickers(): readonly ListPicker[] {
    return [this.equivs, this.gridTypes, this.chartTypes];
  }

  #isChanged(picker: ListPicker): boolean {
    return picker.selection !== this.#opened[this.#pickers.indexOf(picker)];
  }

  get #chosenAxes() {
    if (!this.#isChanged(this.gridTypes)) return undefined;
    const chosen = this.#gridTypes[Number(this.gridTypes.selection?.value)];
    return chosen && { columnsGroupedBy: chosen.colAxis, rowsGroupedBy: chosen.rowAxis };
  }

  get #config() {
    return getWidgetTypeConfig(this.#app.session.response?.widgetTypeConfigs, this.widget.kind);
  }

  #listGridTypes(): readonly GridType[] {
    const config = this.#config;
    if (!offersGridTypes(config)) return [];
    return listGridTypes(
      config?.availableGroupViews ?? [],
      this.widget.isKeyListOn,
      this.#app.texts,
    );
  }

  #makeGridTypePicker(): ListPicker {
    const { columnsGroupedBy, rowsGroupedBy } = this.widget.properties ?? {};
    const [columns, rows] = [columnsGroupedBy, rowsGroupedBy].map(readTextOrNumber);
    const present = this.#gridTypes.findIndex(
      ({ colAxis, rowAxis }) => colAxis === columns && rowAxis === rows,
    );
    return new ListPicker(this.panel, {
      name: "gridTypeListPicker",
      label: this.#app.texts.GRID_TYPE,
      data: this.#gridTypes.map(({ viewTitle }, index) => ({ text: viewTitle, value: `${index}` })),
      initialSelection: `${Math.max(0, present)}`,
    });
  }

  #makeEquivPicker(): ListPicker {
    const isOffered = Boolean(this.#config?.toolkitSubsectionConfigs?.equiv);
    const data = isOffered ? this.#listEquivs() : [];
    const label = this.widget.context?.equivLabel;
    const [none] = data;
    // Compare the values first, because one option can be described by the name of another.
    const named =
      data.find(({ value }) => value === label) ?? data.find(({ text }) => text === label);
    const present = isTranslationOf("IDS_MOD_EQUIV_NONE", label) ? none : named;
    return new ListPicker(this.panel, {
      name: "equivListPicker",
      label: this.#app.texts.EQUIVALENT,
      data,
      initialSelection: present?.value,
    });
  }

  #listEquivs(): readonly PickerOption[] {
    const equivs = readEquivs(this.#dashboard.description.equivs) ?? [];
    return [
      { text: "None", value: this.#app.texts.EQUIV_NONE_VALUE },
      ...equivs.map(({ name, description = name }) => ({ text: description, value: name })),
    ];
  }
}

const readEquivs = readList(
  readObject<{ readonly name: string; readonly description?: string }>(
    { name: readText, description: readText },
    "name",
  ),
);
