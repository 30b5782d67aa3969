import type { JsonObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readTextOrNumber } from "../../../shared/core/readers.ts";
import { format } from "../../../shared/text/texts.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { canEditWidgetFilters } from "../../filters/canEditWidgetFilters.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Anchor } from "../../widgets/WidgetHost.ts";
import { readTooltipData } from "../widget/tooltipData.ts";
import { type DateFilter, readDateFilters } from "./dateFilters.ts";
import {
  createSwitches,
  hasChangedSwitches,
  type MenuItem,
  readMenuItem,
  serializeGridSetup,
  toggleSwitch,
} from "./switches.ts";

interface SortItem {
  readonly text: string;
  readonly customCls: string;
}

/**
 * The card that opens when the user taps a header in a grid. In it, the user can sort the grid, and add or
 * remove columns.
 */
export class HeaderCard implements PanelPage {
  readonly name = "gridOptionsList";
  readonly #dashboard: Dashboard;
  readonly #header: JsonObject;
  readonly widget: Widget;
  readonly anchor: Anchor;
  readonly panel = new Panel(this);
  readonly #menuItems: readonly MenuItem[];
  switches: ReturnType<typeof createSwitches>;

  constructor(dashboard: Dashboard, widget: Widget, header: JsonObject, anchor: Anchor) {
    this.#dashboard = dashboard;
    this.#header = header;
    this.widget = widget;
    this.anchor = anchor;
    this.#menuItems = readList(readMenuItem)(header.mobileMenuItems) ?? [];
    this.switches = createSwitches(this.#menuItems.filter(({ name }) => name !== "sort"));
    observeFields(this);
  }

  /**
   * The text of the header. In a cross tab with several dates, it starts with the name of the measure, as in
   * "Sales - 2026".
   */
  get title(): string {
    const { measureName, text } = this.#header;
    const name = readTextOrNumber(text) ?? "";
    const { dateRanges = [] } = readTooltipData(this.widget.tooltipData) ?? {};
    const showsMeasure = this.widget.kind === "crosstab" && dateRanges.length > 1;
    if (!showsMeasure || typeof measureName !== "string" || !measureName) return name;
    return format(this.#dashboard.texts.COLUMN_HEADER_DISPLAY_WITH_GROUP, measureName, name);
  }

  /**
   * The menu item that sorts the grid by this header. Undefined for a group of columns, which can't be
   * sorted.
   */
  get sortItem(): SortItem | undefined {
    const { SORT_ASCENDING, SORT_DESCENDING } = this.#dashboard.texts;
    const direction = this.#nextSortDirection;
    if (!direction || !this.#menuItems.some(({ name }) => name === "sort")) return undefined;
    return direction === "ASC"
      ? { text: SORT_ASCENDING, customCls: "sort-label-asc" }
      : { text: SORT_DESCENDING, customCls: "sort-label-desc" };
  }

  /** Filters that only apply to the dates of this column, and not to the whole widget. */
  get dateFilters(): readonly DateFilter[] {
    return this.#dateSetupId === undefined
      ? []
      : readDateFilters(this.widget.filters, this.#dateSetupId);
  }

  get canChangeDateFilters(): boolean {
    return this.#dateSetupId !== undefined && canEditWidgetFilters(this.#dashboard);
  }

  get isChanged(): boolean {
    return hasChangedSwitches(this.switches);
  }

  toggleSwitch(item: MenuItem): void {
    this.switches = toggleSwitch(this.switches, item);
  }

  /** Closes the card and sorts the grid. Changes that the user has made with the switches are discarded. */
  sortGrid(): void {
    const direction = this.#nextSortDirection;
    this.panel.discardAndClose();
    if (direction) void this.#grid.requestSort(this.#header, direction);
  }

  openDateFilters(): void {
    const { widget } = this;
    const dateSetupId = this.#dateSetupId;
    const title = readTextOrNumber(this.#header.groupName);
    this.#dashboard.interaction.openFilterPanel({
      widget,
      ...(dateSetupId !== undefined && { dateSetupId }),
      ...(title && { title }),
    });
  }

  /**
   * Closes the card before the mask appears. Otherwise, the focus would later return to the closed card, and
   * not to the grid.
   */
  apply(): boolean {
    const gridSetup = serializeGridSetup(this.switches);
    const fields = { subAction: "applyGridSetup", gridSetup };
    this.panel.close();
    void this.#dashboard.update(this.widget, { fields, isStoredByServer: true });
    return true;
  }

  /**
   * The id of the column's date setup. Undefined for most widgets, because only the columns of
   * "multicomparative" widgets have their own dates and filters.
   */
  get #dateSetupId(): string | undefined {
    const hasDateSetups = this.widget.kind === "multicomparative";
    return hasDateSetups ? readTextOrNumber(this.#header.dateSetupId) : undefined;
  }

  get #nextSortDirection() {
    const { id, isOfRow } = this.#header;
    return this.#grid.getNextSortDirection(String(id), isOfRow === true);
  }

  get #grid(): GridContent {
    return this.#dashboard.contentOf(this.widget, GridContent);
  }
}
