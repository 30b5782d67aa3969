import { toObject, toObjects } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readNumber } from "../../../shared/core/readers.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { GridLine } from "../rows/GridLine.ts";
import type { SelectedMember, WidgetData } from "../state/GridStateValue.ts";
import type { FocusStep } from "./cellMember.ts";

/**
 * The selected member of a grid. The record of the widget stores it, but after a click by the user, the
 * clicked member counts as selected until the server has answered.
 */
export class MemberSelection {
  readonly #grid: GridWidget;
  /** The selections that the server has refused, each with the selection before it. */
  readonly #refused = new WeakMap<object, unknown>();
  /**
   * The row that the user has clicked, if the widget's record doesn't contain this selection yet. `line` is
   * undefined if the click has removed the selection.
   */
  userSelection: { readonly line: GridLine | undefined } | undefined = undefined;
  /** The running requests that select a member, in the order in which they were sent. */
  pendingRequests: readonly object[] = [];

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  get selectedLine(): GridLine | undefined {
    const { rows, state } = this.#grid;
    if (this.userSelection) {
      const { line } = this.userSelection;
      return line && this.#grid.findLine(line.key);
    }
    const { encodedHostCode } = state.widgetData.selectedMember ?? {};
    if (!encodedHostCode) return undefined;
    const way = this.#nestedMemberPath;
    const isMeant = (line: GridLine) => (way ? way === pathKeyOf(line.memberPath) : !line.parent);
    return rows.lines.find(
      (line) => line.row?.encodedHostcode === encodedHostCode && isMeant(line),
    );
  }

  /**
   * If the selected member is below another member, the path to it. The host code is not enough, because a
   * member of the first level may have the same one.
   */
  get #nestedMemberPath(): string | undefined {
    const path = toObjects(this.#grid.host.widgetRecord.get("selectedPath"));
    const isOfMember =
      path.at(-1)?.hostCode === this.#grid.state.widgetData.selectedMember?.hostCode;
    return path.length > 1 && isOfMember ? pathKeyOf(path) : undefined;
  }

  /**
   * Returns the index of the selected member among the first-level rows. Undefined if it is not on the
   * current page.
   */
  findSelectedIndex(): number | undefined {
    const { gridData, viewFlags, widgetData } = this.#grid.state;
    const index = readNumber(widgetData.selectedMember?.index) ?? -1;
    const { pageSize, currentPage = 1 } = gridData.pageData ?? {};
    if (index < 0) return undefined;
    if (viewFlags.infiniteGridScrolling || !pageSize) return index;
    return Math.floor(index / pageSize) === currentPage - 1 ? index % pageSize : undefined;
  }

  /** Marks this row as selected. Without a row, removes the selection. */
  showAsSelected(line: GridLine | undefined): void {
    this.userSelection = { line: line?.row?.hostcode === undefined ? undefined : line };
  }

  /**
   * Selects a row, or removes the selection if the row was already selected. Doesn't wait for the server. If
   * it refuses the change, call the returned function to revert it.
   */
  toggleSelection(line: GridLine | undefined, path: readonly FocusStep[] | undefined): () => void {
    const { widgetRecord } = this.#grid.host;
    const before = { chosen: this.userSelection, path: widgetRecord.get("selectedPath") };
    if (line) this.showAsSelected(this.selectedLine?.key === line.key ? undefined : line);
    if (path) widgetRecord.set("selectedPath", path);
    const { userSelection } = this;
    return () => {
      if (line && userSelection) this.#refused.set(userSelection, before.chosen);
      if (path) this.#refused.set(path, before.path);
      this.userSelection = this.#withoutRefused(this.userSelection);
      widgetRecord.set("selectedPath", this.#withoutRefused(widgetRecord.get("selectedPath")));
    };
  }

  /**
   * Returns the selection or, if the server has refused it, the last one before it that was not refused.
   * Several may be refused, because users can select further members before the first answer arrives.
   */
  #withoutRefused<Selected>(selected: Selected): Selected {
    const key = Object(selected);
    if (!this.#refused.has(key)) return selected;
    return this.#withoutRefused(this.#refused.get(key) as Selected);
  }

  /**
   * Shows the member that is selected in the widget's record. But if the server has not answered a click yet,
   * the clicked member stays selected.
   */
  resetToRecord(): void {
    if (this.pendingRequests.length === 0) this.userSelection = undefined;
  }

  /**
   * Applies the answer to a click on a member. Only the server knows whether the member is now selected: a
   * second click removes the selection, but if the answer to the first click was lost, the server may not
   * have selected the member.
   */
  updateFromAnswer(clickedLine: GridLine, selectedMember: unknown): void {
    const { encodedHostCode, hostCode } = toObject(selectedMember);
    const isSelected = Boolean(encodedHostCode ?? hostCode);
    const isMarked = this.userSelection?.line !== undefined;
    if (!selectedMember || this.pendingRequests.length > 0 || isSelected === isMarked) return;
    this.showAsSelected(isSelected ? clickedLine : undefined);
  }

  /**
   * Whether another member was selected elsewhere, for example in a linked widget. A member that the user has
   * clicked in this grid doesn't count.
   */
  hasSelectionChangedSince({ selectedMember }: WidgetData): boolean {
    const code = this.#grid.state.widgetData.selectedMember?.encodedHostCode;
    const known = [selectedMember?.encodedHostCode, this.userSelection?.line?.row?.encodedHostcode];
    return this.pendingRequests.length === 0 && !known.includes(code);
  }

  /**
   * Call when an answer may have changed the selected member, but not the rows. Returns whether another
   * member is now selected.
   */
  updateIfMemberChanged(before: WidgetData): boolean {
    const { selectedMember } = this.#grid.state.widgetData;
    // If the user has clicked this member, keep the clicked row. The record doesn't contain the row, and the
    // member may be in several rows.
    const { hostcode } = this.userSelection?.line?.row ?? {};
    if (hostcode !== undefined && hostcode === selectedMember?.hostCode) return false;
    if (isSameMember(selectedMember, before.selectedMember) || this.pendingRequests.length > 0)
      return false;
    this.userSelection = undefined;
    return true;
  }
}

/** Compares only the host codes. The index of the same member changes when the rows are sorted. */
function isSameMember(one: SelectedMember = {}, other: SelectedMember = {}): boolean {
  return one.encodedHostCode === other.encodedHostCode && one.hostCode === other.hostCode;
}

function pathKeyOf(path: readonly { readonly hostCode?: unknown }[]): string {
  return JSON.stringify(path.map(({ hostCode }) => hostCode));
}
