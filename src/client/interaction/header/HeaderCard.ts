import type { JsonObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readWord } from "../../../shared/core/readers.ts";
import { format } from "../../../shared/text/texts.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { canEditFilters } from "../../filters/canEditFilters.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { Anchor } from "../../widgets/WidgetHost.ts";
import { readTooltipData } from "../widget/tooltipData.ts";
import { type DateFilter, readDateFilters } from "./dateFilters.ts";
import {
  hasChanges,
  type MenuItem,
  readMenuItem,
  startSwitches,
  turnSwitch,
  writeGridSetup,
} from "./switches.ts";

interface SortItem {
  readonly text: string;
  readonly customCls: string;
}

/** What can be done from the header of a grid's column or row: sort by it, and add what compares. */
export class HeaderCard implements PanelPage {
  readonly name = "gridOptionsList";
  readonly #dashboard: Dashboard;
  readonly #header: JsonObject;
  readonly widget: Widget;
  readonly anchor: Anchor;
  readonly panel = new Panel(this);
  readonly #items: readonly MenuItem[];
  switches: ReturnType<typeof startSwitches>;

  constructor(dashboard: Dashboard, widget: Widget, header: JsonObject, anchor: Anchor) {
    this.#dashboard = dashboard;
    this.#header = header;
    this.widget = widget;
    this.anchor = anchor;
    this.#items = readList(readMenuItem)(header.mobileMenuItems) ?? [];
    this.switches = startSwitches(this.#items.filter(({ name }) => name !== "sort"));
    observeFields(this);
  }

  /** A cross tab over several dates has a column for each, all with the name of the date. */
  get title(): string {
    const { measureName, text } = this.#header;
    const name = readWord(text) ?? "";
    const { dateRanges = [] } = readTooltipData(this.widget.tooltipData) ?? {};
    const isOfMeasure = this.widget.kind === "crosstab" && dateRanges.length > 1;
    if (!isOfMeasure || typeof measureName !== "string" || !measureName) return name;
    return format(this.#dashboard.texts.COLUMN_HEADER_DISPLAY_WITH_GROUP, measureName, name);
  }

  /** Says what a tap on it does. Groups of columns have no order to offer. */
  get sortItem(): SortItem | undefined {
    const { SORT_ASCENDING, SORT_DESCENDING } = this.#dashboard.texts;
    const direction = this.#nextDirection;
    if (!direction || !this.#items.some(({ name }) => name === "sort")) return undefined;
    return direction === "ASC"
      ? { text: SORT_ASCENDING, customCls: "sort-label-asc" }
      : { text: SORT_DESCENDING, customCls: "sort-label-desc" };
  }

  /** Those of the dates that the column is about. */
  get dateFilters(): readonly DateFilter[] {
    return this.#dateSetupId === undefined
      ? []
      : readDateFilters(this.widget.filters, this.#dateSetupId);
  }

  get canChangeFilters(): boolean {
    return this.#dateSetupId !== undefined && canEditFilters(this.#dashboard);
  }

  get isChanged(): boolean {
    return hasChanges(this.switches);
  }

  turn(item: MenuItem): void {
    this.switches = turnSwitch(this.switches, item);
  }

  /** The new order is asked for at once, and what was switched is given up. */
  sort(): void {
    const direction = this.#nextDirection;
    this.panel.leave();
    if (direction) void this.#grid.onColumnSort(this.#header, direction);
  }

  openFilters(): void {
    const { widget } = this;
    const dateSetupId = this.#dateSetupId;
    const title = readWord(this.#header.groupName);
    this.#dashboard.interaction.openFilters({
      widget,
      ...(dateSetupId !== undefined && { dateSetupId }),
      ...(title && { title }),
    });
  }

  /**
   * The card does not wait for the server: its column may be gone with the answer. It closes before
   * the mask is there, which would otherwise give the focus back to the card and not to the grid.
   */
  apply(): boolean {
    const gridSetup = writeGridSetup(this.switches);
    const fields = { subAction: "applyGridSetup", gridSetup };
    this.panel.close();
    void this.#dashboard.update(this.widget, { fields, isKept: true });
    return true;
  }

  /** Only the columns of these widgets have filters of their own. */
  get #dateSetupId(): string | undefined {
    const isFiltered = this.widget.kind === "multicomparative";
    return isFiltered ? readWord(this.#header.dateSetupId) : undefined;
  }

  get #nextDirection() {
    const { id, isOfRow } = this.#header;
    return this.#grid.nextDirection(String(id), isOfRow === true);
  }

  get #grid(): GridContent {
    return this.#dashboard.contentOf(this.widget, GridContent);
  }
}
