import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridRow } from "../../data-grid/gridData.ts";
import { decodePath, type MemberPath } from "../../data-grid/rows/memberPaths.ts";
import { GridContent } from "../../grid-widgets/GridContent.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost } from "../../widgets/WidgetHost.ts";
import { createRowsDrillStep } from "../drill/createRowsDrillStep.ts";
import type { ToolbarSelection } from "../toolbar/ToolbarSelection.ts";

/**
 * The commands for the rows that the user has selected in a grid. The grid itself stores which rows are
 * selected.
 */
export class SelectedRows implements ToolbarSelection {
  readonly kind = "rows";
  readonly backButtonId = "widgetBackBtn";
  readonly widget: Widget;
  readonly #host: WidgetHost;
  readonly #grid: GridContent;

  constructor(host: WidgetHost, widget: Widget) {
    this.widget = widget;
    this.#host = host;
    this.#grid = host.contentOf(widget, GridContent);
    observeFields(this);
  }

  /** The number of selected rows. 0 if the grid only highlights the row that is focused. */
  get count(): number {
    return this.#grid.selection.isMultiple ? this.#rows.length : 0;
  }

  get title(): string {
    return this.widget.title;
  }

  get countText(): string {
    return `(${this.count})`;
  }

  get actions(): ToolbarSelection["actions"] {
    const { texts } = this.#host;
    const drill = {
      id: "drillIntoSelections",
      icon: "downarrowg.svg",
      text: texts.IDS_DLG_TTL_DOWNLEVEL,
      isDisabled: !this.#canDrill,
      run: () => void this.#drillIntoRows(),
    };
    const expand = {
      id: "expandSelectedBtn",
      icon: "maxg.svg",
      text: texts.IDS_MENU_EXPAND,
      run: () => void this.#expandRows(),
    };
    const collapse = {
      id: "collapseSelectedBtn",
      icon: "ming.svg",
      text: texts.IDS_MENU_COLLAPSE,
      run: () => this.#collapseRows(),
    };
    if (!this.#grid.supportsRowExpansion) return [drill];
    return [
      drill,
      ...(this.#collapsedPaths.length > 0 ? [expand] : []),
      ...(this.#expandedPaths.length > 0 ? [collapse] : []),
    ];
  }

  clear(): void {
    // If the user has selected no rows, the highlighted row is the focused one. It stays highlighted.
    if (this.#grid.selection.isMultiple) this.#grid.selection.clear();
  }

  /** Drills into the selected rows. If this fails, they stay selected, so that the user can try again. */
  async #drillIntoRows(): Promise<void> {
    const downLevel = createRowsDrillStep(this.widget, this.#rows);
    if (!downLevel) return;
    const update = { downLevel, fields: { changeBy: "true" }, affectsOtherWidgets: true };
    if (await this.#host.update(this.widget, update)) this.clear();
  }

  async #expandRows(): Promise<void> {
    if (await this.#grid.expandRows(this.#collapsedPaths)) this.clear();
  }

  #collapseRows(): void {
    this.#grid.collapseRows(this.#expandedPaths);
    this.clear();
  }

  get #canDrill(): boolean {
    return this.#rows.every(({ leaf }) => leaf !== true) && this.#grid.haveSelectedRowsSameParent();
  }

  get #rows(): readonly GridRow[] {
    return this.#grid.getSelectedRows();
  }

  get #expandedPaths(): readonly MemberPath[] {
    return listPaths(this.#rows.filter(({ isExpanded }) => isExpanded));
  }

  get #collapsedPaths(): readonly MemberPath[] {
    return listPaths(this.#rows.filter(({ isExpanded, leaf }) => !isExpanded && leaf !== true));
  }
}

function listPaths(rows: readonly GridRow[]): readonly MemberPath[] {
  return rows.map(({ path }) => decodePath(path)).filter((path) => path !== undefined);
}
