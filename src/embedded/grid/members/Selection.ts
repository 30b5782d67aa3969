import { toObject, toObjects } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readAmount } from "../../../shared/core/readers.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { GridLine } from "../rows/GridLine.ts";
import type { SelectedMember, WidgetData } from "../state/GridStateValue.ts";
import type { FocusStep } from "./cellMember.ts";

/** The selected member of a grid. It is the one that the widget names, until its user clicks another one. */
export class Selection {
  readonly #grid: GridWidget;
  /** What was selected and then refused, each with what it had taken the place of. */
  readonly #refused = new WeakMap<object, unknown>();
  /** What the user has selected in place of the member that the widget names. */
  chosen: { readonly line: GridLine | undefined } | undefined = undefined;
  /** What the server has been asked to select and has not answered yet, from the first to the last. */
  asked: readonly object[] = [];

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  /** The one row that is selected. */
  get line(): GridLine | undefined {
    const { rows, state } = this.#grid;
    if (this.chosen) {
      const { line } = this.chosen;
      return line && this.#grid.findLine(line.key);
    }
    const { encodedHostCode } = state.widgetData.selectedMember ?? {};
    if (!encodedHostCode) return undefined;
    const way = this.#wayBelow;
    const isMeant = (line: GridLine) => (way ? way === writeWay(line.pathList) : !line.parent);
    return rows.lines.find(
      (line) => line.row?.encodedHostcode === encodedHostCode && isMeant(line),
    );
  }

  /** The way to the selected member, if it stands below others: one of the first level may have its code. */
  get #wayBelow(): string | undefined {
    const path = toObjects(this.#grid.host.widgetRecord.get("selectedPath"));
    const isOfMember =
      path.at(-1)?.hostCode === this.#grid.state.widgetData.selectedMember?.hostCode;
    return path.length > 1 && isOfMember ? writeWay(path) : undefined;
  }

  /** Where the member that the widget names stands among the rows of the first level, if it does. */
  findIndex(): number | undefined {
    const { gridData, gridView, widgetData } = this.#grid.state;
    const index = readAmount(widgetData.selectedMember?.index) ?? -1;
    const { pageSize, currentPage = 1 } = gridData.pageData ?? {};
    if (index < 0) return undefined;
    if (gridView.infiniteGridScrolling || !pageSize) return index;
    return Math.floor(index / pageSize) === currentPage - 1 ? index % pageSize : undefined;
  }

  /** Shows this row alone as selected, or none. */
  choose(line: GridLine | undefined): void {
    this.chosen = { line: line?.row?.hostcode === undefined ? undefined : line };
  }

  /**
   * Shows a member as selected before the server knows of it, or none if it was that already. Gives what
   * takes that back.
   */
  mark(line: GridLine | undefined, path: readonly FocusStep[] | undefined): () => void {
    const { widgetRecord } = this.#grid.host;
    const before = { chosen: this.chosen, path: widgetRecord.get("selectedPath") };
    if (line) this.choose(this.line?.key === line.key ? undefined : line);
    if (path) widgetRecord.set("selectedPath", path);
    const { chosen } = this;
    return () => {
      if (line && chosen) this.#refused.set(chosen, before.chosen);
      if (path) this.#refused.set(path, before.path);
      this.chosen = this.#withoutRefused(this.chosen);
      widgetRecord.set("selectedPath", this.#withoutRefused(widgetRecord.get("selectedPath")));
    };
  }

  /** Another one may have been selected meanwhile, or refused before. */
  #withoutRefused<Selected>(selected: Selected): Selected {
    const key = Object(selected);
    if (!this.#refused.has(key)) return selected;
    return this.#withoutRefused(this.#refused.get(key) as Selected);
  }

  /** The widget's own member counts again, unless the server is still to hear of another one. */
  settle(): void {
    if (this.asked.length === 0) this.chosen = undefined;
  }

  /**
   * Who selects a member again ends that, also where nobody has heard that it was selected. So the
   * server alone knows what a click on this row has done.
   */
  confirm(line: GridLine, told: unknown): void {
    const { encodedHostCode, hostCode } = toObject(told);
    const isSelected = Boolean(encodedHostCode ?? hostCode);
    const isMarked = this.chosen?.line !== undefined;
    if (!told || this.asked.length > 0 || isSelected === isMarked) return;
    this.choose(isSelected ? line : undefined);
  }

  /** Whether the widget names another member than before. One that was clicked here is in view. */
  isOther({ selectedMember }: WidgetData): boolean {
    const code = this.#grid.state.widgetData.selectedMember?.encodedHostCode;
    const known = [selectedMember?.encodedHostCode, this.chosen?.line?.row?.encodedHostcode];
    return this.asked.length === 0 && !known.includes(code);
  }

  /** Follows what the widget names while its rows stay. Tells whether that is another member. */
  follow(before: WidgetData): boolean {
    const { selectedMember } = this.#grid.state.widgetData;
    // Only the user's own choice tells which one it is of the rows below others.
    const { hostcode } = this.chosen?.line?.row ?? {};
    if (hostcode !== undefined && hostcode === selectedMember?.hostCode) return false;
    if (isSameMember(selectedMember, before.selectedMember) || this.asked.length > 0) return false;
    this.chosen = undefined;
    return true;
  }
}

/** Servers name it again with whatever they tell, some at another place after rows have changed theirs. */
function isSameMember(one: SelectedMember = {}, other: SelectedMember = {}): boolean {
  return one.encodedHostCode === other.encodedHostCode && one.hostCode === other.hostCode;
}

function writeWay(path: readonly { readonly hostCode?: unknown }[]): string {
  return JSON.stringify(path.map(({ hostCode }) => hostCode));
}
