import { toObject } from "../../../shared/core/json.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { GridLine } from "../rows/GridLine.ts";
import type { GridRecord } from "../state/swapGrid.ts";

interface Unsettled {
  /** As the server has it. */
  isChecked: boolean;
  /** The changes on their way. */
  count: number;
}

/** The members whose figures are added up. The server keeps which these are. */
export class CheckedMembers {
  readonly #grid: GridWidget;
  readonly #unsettled = new Map<GridLine, Unsettled>();

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  readonly check = (line: GridLine, isChecked: boolean, isRange: boolean): void => {
    if (isRange && this.#hasRanges) this.checkRange(line);
    else void this.#change([line], isChecked);
  };

  /**
   * From the selected row, or from the first one. All of them get the state that the last one did
   * not have.
   */
  checkRange(line: GridLine): void {
    const { rows, selected } = this.#grid;
    if (!this.#hasRanges) return;
    const isChecked = !line.row?.checked;
    const end = rows.lines.indexOf(line);
    const start = Math.max(0, selected ? rows.lines.indexOf(selected) : 0);
    const range = rows.lines.slice(Math.min(start, end), Math.max(start, end) + 1);
    const canCheck = ({ row, parent }: GridLine) =>
      !parent && row?.hostcode !== undefined && row.checked !== undefined;
    void this.#change(range.filter(canCheck), isChecked);
  }

  /** Rows that nobody has scrolled to can't be checked. */
  get #hasRanges(): boolean {
    return !this.#grid.state.gridView.infiniteGridScrolling;
  }

  async #change(lines: readonly GridLine[], isChecked: boolean): Promise<void> {
    const { host, state } = this.#grid;
    if (lines.length === 0) return;
    for (const line of lines) {
      const known = this.#unsettled.get(line);
      if (known) known.count += 1;
      else this.#unsettled.set(line, { isChecked: line.row?.checked === true, count: 1 });
    }
    this.#mark(lines, () => isChecked);
    this.#grid.isCheckPending = true;
    const changed = JSON.stringify(describe(lines));
    const request = {
      action: "updateWidgetContext",
      widgetId: host.widgetId,
      newlyCheckedMembers: isChecked ? changed : "{}",
      newlyUncheckedMembers: isChecked ? "{}" : changed,
    };
    const answer = await host.getDataHandlerData(request, { isQuiet: true });
    this.#settle(lines, answer ? isChecked : undefined);
    if (!answer) return;
    const { swapGrid, ...others } = answer;
    const { rowTotals } = toObject(swapGrid);
    const { numCheckedMembers } = toObject(others.context);
    state.updateGridTotals(
      Array.isArray(rowTotals) ? rowTotals : undefined,
      typeof numCheckedMembers === "number" ? numCheckedMembers : undefined,
    );
    host.updateWidget(others);
  }

  /** Nothing is given for what was refused: the boxes are then as the server has them. */
  #settle(lines: readonly GridLine[], isChecked: boolean | undefined): void {
    const settled = lines.filter((line) => {
      const known = this.#unsettled.get(line);
      if (!known) return false;
      known.count -= 1;
      known.isChecked = isChecked ?? known.isChecked;
      return known.count === 0;
    });
    this.#mark(settled, (line) => this.#unsettled.get(line)?.isChecked === true);
    for (const line of settled) this.#unsettled.delete(line);
    this.#grid.isCheckPending = this.#unsettled.size > 0;
  }

  #mark(lines: readonly GridLine[], isChecked: (line: GridLine) => boolean): void {
    for (const line of lines) line.row = { ...line.row, checked: isChecked(line) };
    this.#grid.rows.update();
  }
}

/** By the encoded codes of the members. */
function describe(lines: readonly GridLine[]): Record<string, object> {
  const rows = lines.flatMap(({ row }): GridRecord[] => (row ? [row] : []));
  return Object.fromEntries(
    rows.map(({ encodedHostcode = "", member: name, memberDescription = name }) => [
      encodedHostcode,
      { encodedHostCode: encodedHostcode, name, memberDescription },
    ]),
  );
}
