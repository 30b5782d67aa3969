import type { JsonObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { Panel } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { Answer } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { canEditWidgetFilters } from "../../filters/canEditWidgetFilters.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { isAdvancedModeAllowed, supportsAdvancedMode } from "../advancedMode.ts";
import type { DialogOptions, WidgetDialog } from "../DialogCard.ts";
import { DialogLists } from "../DialogLists.ts";
import { type AvailableMeasure, readAvailableMeasures } from "./availableMeasures.ts";
import {
  generateMeasureParams,
  isSameMeasure,
  type MeasureEntry,
  readMeasureEntries,
} from "./measureEntries.ts";
import { groupSelectedMeasures, isExceptionWidget, type MeasureGroup } from "./selectedMeasures.ts";
import { buildMeasureVisibilities } from "./viewerMeasures.ts";

/** If the server has this feature, it can add and remove measures. Otherwise, it can only hide them. */
const SET_MEASURES_FEATURE = "mobileSupportsSettingMeasures";

/**
 * The dialog for the measures of a widget. The user can hide measures, and in advanced mode also add and
 * remove them. The server checks the list after each change, but the widget only changes when the user
 * applies it.
 */
export class MeasuresDialog implements WidgetDialog {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #initialEntries: readonly MeasureEntry[];
  readonly name = "measuresDataComponent";
  readonly changesOnBack = "apply";
  readonly widget: Widget;
  readonly panel: Panel;
  readonly lists: DialogLists<AvailableMeasure>;
  /** All entries of the server's list, including those that the dialog doesn't show. */
  entries: readonly MeasureEntry[];

  constructor(app: App, dashboard: Dashboard, widget: Widget, { panel }: DialogOptions = {}) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.widget = widget;
    this.#initialEntries = readMeasureEntries(widget.context?.parameters) ?? [];
    this.entries = this.#initialEntries;
    this.lists = new DialogLists<AvailableMeasure>({
      nodeKind: "Measures",
      title: app.texts.MEASURES,
      texts: app.texts,
      canAdd: isAdvancedModeAllowed(dashboard, SET_MEASURES_FEATURE),
      loadAvailableNodes: () => this.#loadAvailableMeasures(),
      isSelected: ({ entry }) => this.entries.some((other) => isSameMeasure(other, entry, false)),
      toggleNode: (node) => void this.addOrRemoveMeasure(node),
    });
    observeFields(this, { panel: false });
    this.panel = panel ?? new Panel(this);
  }

  get groups(): readonly MeasureGroup[] {
    return groupSelectedMeasures(this.entries, this.widget, this.#isInAdvancedMode);
  }

  get isChanged(): boolean {
    return (
      JSON.stringify(this.#measureParams) !==
      JSON.stringify(this.#toMeasureParams(this.#initialEntries))
    );
  }

  /** A waterfall always shows exactly one measure. */
  get hasSingleMeasure(): boolean {
    return this.widget.kind === "waterfall";
  }

  /**
   * Whether the user can hide a measure. Without `mobileSupportsSettingMeasures`, servers need the id of the
   * measure for this, and some entries have none.
   */
  canHideMeasure({ measureId }: MeasureEntry): boolean {
    const isKnown = this.#canServerSetMeasures || (measureId ?? null) !== null;
    return isKnown && !this.hasSingleMeasure;
  }

  get canEditDateFilters(): boolean {
    return canEditWidgetFilters(this.#dashboard);
  }

  /** Adds a measure. If the widget already has it, removes it from all groups. */
  async addOrRemoveMeasure({ entry }: AvailableMeasure): Promise<void> {
    const isFound = (other: MeasureEntry) =>
      (other.parentId ?? null) === null && isSameMeasure(other, entry, false);
    const others = this.entries.filter((other) => !isFound(other));
    const isSelected = others.length < this.entries.length;
    const otherEntries = this.hasSingleMeasure ? [] : this.entries;
    await this.#changeEntries(isSelected ? others : [...otherEntries, entry]);
  }

  async toggleMeasureHidden(row: MeasureEntry): Promise<void> {
    if (!this.canHideMeasure(row)) return;
    const isHidden = row.isHidden !== true;
    const entries = this.entries.map((entry) =>
      // Without `mobileSupportsSettingMeasures`, servers can't hide a measure in only one group. Then, hide
      // it in all groups.
      isSameMeasure(entry, row, this.#canServerSetMeasures) ? { ...entry, isHidden } : entry,
    );
    if (!this.#supportsAdvancedMode) this.entries = entries;
    else await this.#changeEntries(entries, isHidden ? undefined : { ...row, isHidden });
  }

  async removeMeasure(row: MeasureEntry): Promise<void> {
    await this.#changeEntries(this.entries.filter((entry) => !isSameMeasure(entry, row, true)));
  }

  /** Opens the filters for the dates of a group. Changes in this dialog that were not applied are lost. */
  openDateFilters({ dateSetupId, name }: MeasureGroup): void {
    if (dateSetupId === undefined) return;
    const { widget } = this;
    const context = { widget, dateSetupId, ...(name && { title: name }) };
    this.#dashboard.interaction.openFilterPanel(context);
  }

  get backAction(): (() => void) | undefined {
    return this.lists.backAction;
  }

  closeInnerPart(cause: "apply" | "cancel"): boolean {
    if (cause === "apply") return this.lists.returnToSelectedTab();
    if (!this.lists.cancelBasicSearch()) return false;
    this.entries = this.#initialEntries;
    return true;
  }

  async apply(): Promise<boolean> {
    const { messages, parameters, texts, update } = this.#dashboard;
    const rows = this.groups.flatMap((group) => group.rows.filter(this.canHideMeasure));
    // The measures that the request will contain. If all of them are hidden, the user gets a message.
    const listed = this.#canServerSetMeasures
      ? this.entries.filter(({ type }) => type !== "group")
      : rows;
    if (listed.length > 0 && listed.every(({ isHidden }) => isHidden)) {
      void messages.alert("", texts.IDS_ERR_DATAFIELD_NOT_SELECTED);
      return false;
    }
    if (this.#canServerSetMeasures)
      return update(this.widget, { downLevel: { measures: this.#measureParams } });
    const before = parameters.getWidgetParameter(this.widget.id, "viewerMeasures");
    const viewerMeasures = buildMeasureVisibilities(
      rows,
      before,
      this.widget.viewerSelectedMeasures,
    );
    return !viewerMeasures || update(this.widget, { parameters: { viewerMeasures } });
  }

  get #isInAdvancedMode(): boolean {
    return this.lists.viewMode === "advanced";
  }

  get #canServerSetMeasures(): boolean {
    return this.#dashboard.features.hasFeature(SET_MEASURES_FEATURE);
  }

  get #supportsAdvancedMode(): boolean {
    return supportsAdvancedMode(this.#dashboard, SET_MEASURES_FEATURE);
  }

  get #measureParams(): readonly JsonObject[] {
    return this.#toMeasureParams(this.entries);
  }

  /**
   * Returns the entries in the format for requests. In advanced mode, leaves out those that aren't measures:
   * the numbers of passed and failed members in an exception widget.
   */
  #toMeasureParams(entries: readonly MeasureEntry[]): readonly JsonObject[] {
    const isLeftOut = isExceptionWidget(this.widget) && this.#isInAdvancedMode;
    return entries
      .filter(({ exceptionType }) => !isLeftOut || !exceptionType)
      .map(generateMeasureParams);
  }

  #changeEntries(entries: readonly MeasureEntry[], shownEntry?: MeasureEntry): Promise<void> {
    return this.panel.delayDismissUntil(this.#requestMeasureChange(entries, shownEntry));
  }

  /**
   * Shows the changed list at once. If the server refuses it, restores the previous one. The server may also
   * change the order, or hide other measures.
   */
  async #requestMeasureChange(
    entries: readonly MeasureEntry[],
    shownEntry?: MeasureEntry,
  ): Promise<void> {
    const before = this.entries;
    this.entries = entries;
    const answer = await this.#dashboard.requestData({
      widgetId: this.widget.id,
      subAction: "setMeasures",
      measures: JSON.stringify(this.#toMeasureParams(entries)),
      newVisibleMeasure: shownEntry ? JSON.stringify(generateMeasureParams(shownEntry)) : null,
    });
    this.entries = answer.ok ? (readMeasureEntries(answer.data?.parameters) ?? entries) : before;
    if (!answer.ok) this.#app.connection.showFailure(answer);
  }

  async #loadAvailableMeasures(): Promise<Answer<readonly AvailableMeasure[]>> {
    const fields = { widgetId: this.widget.id, subAction: "getMeasures" };
    const answer = await this.#dashboard.requestData(fields, { mask: false });
    return answer.ok ? { ok: true, data: readAvailableMeasures(answer.data) } : answer;
  }
}
