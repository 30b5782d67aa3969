import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import type { Mark } from "../../../shared/grid-cells/Mark.ts";
import type { Place } from "../../../shared/grid-cells/moveByKey.ts";
import { tellPage } from "../../host/events.ts";
import { getSid } from "../../host/page.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { describeUnsaved } from "./describeFigure.ts";
import type { FigureKey } from "./figureKeys.ts";
import {
  type Draft,
  drop,
  type FigureCell,
  type Figures,
  finish,
  type KeyStep,
  leave,
  open,
  press,
  type Sheet,
  type Step,
  write,
} from "./figures.ts";
import { writeAs } from "./numericEdit.ts";

type Cursor = Pick<GridCursor, "marked" | "place" | "size" | "leadTo">;

/**
 * The figures that the user enters in a grid, one after the other. `figures.ts` has the rules for this, so
 * start there. Answers, messages and other windows can move or hide the field, but never change its text.
 */
export class Entering {
  readonly #grid: GridWidget;
  /** The current state. Only the functions of `figures.ts` change it. */
  figures: Figures = { isUnderWay: false };
  /** The marked cell. It is stored here because the grid may be drawn again while the user enters figures. */
  marked: Mark | undefined = undefined;
  /** After entering a figure, the user has clicked on another row. They may enter the next figure there. */
  #isGoingOn = false;
  /** The messages about figures that were not saved, since the user last looked at the screen. */
  #losses: readonly string[] = [];

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  /** The figure that the user is typing. */
  get draft(): Draft | undefined {
    return this.figures.draft;
  }

  /**
   * The cell of the draft. Views that need nothing else should use this, because it doesn't change with each
   * letter.
   */
  get cell(): FigureCell | undefined {
    return this.draft?.cell;
  }

  /** Whether the user is entering figures, and has done nothing else since the first one. */
  get isUnderWay(): boolean {
    return this.figures.isUnderWay;
  }

  /** Whether the rows must stay in their places, because the user is entering figures. */
  get isHolding(): boolean {
    return this.isUnderWay || this.#isGoingOn;
  }

  /** Whether the next key can begin a figure. */
  get isPossible(): boolean {
    return this.isUnderWay || this.#grid.isForEntering;
  }

  /** Handles a key. Returns what else must handle it. */
  press(key: FigureKey, cursor: Cursor, isCaretAtEnd?: boolean): KeyStep["isFor"] {
    if (!this.isPossible) return "page";
    const { place: at } = cursor;
    const step = press({ ...this.figures, at }, key, this.#sheetOf(cursor), isCaretAtEnd);
    this.#take(step);
    if (step.at !== at) cursor.leadTo(step.at);
    this.marked = cursor.marked;
    return step.isFor;
  }

  /** Call after a double click. Returns false if the marked cell doesn't accept figures. */
  open(cursor: Cursor): boolean {
    const step = open({ ...this.figures, at: cursor.place }, this.#sheetOf(cursor));
    if (!step) return false;
    this.#take(step);
    this.marked = cursor.marked;
    return true;
  }

  write(text: string): void {
    this.#take(write(this.figures, text));
  }

  finish(): void {
    this.#take(finish(this.figures));
  }

  leave(): void {
    this.#isGoingOn = false;
    this.#take(leave(this.figures));
  }

  /**
   * Call when the user clicks on another row. Ends the current figure, but keeps the rows in their places for
   * the next one.
   */
  goOn(): void {
    this.#isGoingOn = this.isHolding;
    this.#take(leave(this.figures));
  }

  /** Call after each answer. Ends the draft if its cell no longer exists and no more answers are expected. */
  dropGone(): void {
    const { cell } = this;
    if (cell && this.#grid.isResting && !this.#grid.has(cell.place)) this.#take(drop(this.figures));
  }

  /**
   * Pages show one message at a time, and users who type from paper may miss the first one. So each message
   * repeats those before it.
   */
  tellLoss(message: string): void {
    this.#losses = [...this.#losses, message];
    tellPage("error", { msg: this.#losses.join("\n") });
  }

  /**
   * Call when the user has clicked, or pressed a key that is for no figure. They have then seen the messages.
   */
  noteLook(): void {
    this.#losses = [];
  }

  #take({ draft, isUnderWay, passed, saved, lost }: Step): void {
    this.figures = { draft, isUnderWay, passed };
    if (isUnderWay) this.#isGoingOn = false;
    if (lost) this.tellLoss(describeUnsaved(this.#grid, lost.cell?.place, lost.text));
    if (saved) this.#grid.actions.onEdited(saved.cell.place, saved.value, saved.cell.sid);
    if (!isUnderWay) this.#grid.sentFigures.letGo();
  }

  #sheetOf({ size, marked }: Cursor): Sheet {
    const grid = this.#grid;
    const { lines } = grid.rows;
    // While other rows are loading, it is unknown to which row the keys have led. Only a row that the user
    // has clicked is certain.
    const { isTurning } = grid.wishes;
    const find = ({ row, column }: Place): GridPlace | undefined => {
      const line = lines[row - 1];
      const def = grid.columns.shown[column]?.def;
      return line && def && { line, def, isTotal: false };
    };
    return {
      ...size,
      cellAt(at) {
        const place = find(at);
        if (!place || !grid.canEdit(place)) return undefined;
        if (isTurning && marked.row.id !== place.line.key) return undefined;
        return { place, sid: getSid(), shown: readShown(grid, place) };
      },
      isToCome(row) {
        const line = lines[row - 1];
        return line !== undefined && (isTurning || !line.row);
      },
    };
  }
}

/** Returns the content of a cell. A figure that the server has not saved yet counts, too. */
function readShown(grid: GridWidget, place: GridPlace): unknown {
  const told = place.line.row?.[place.def.colId];
  const sent = grid.sentFigures.find(place);
  return sent === undefined ? told : writeAs(told, sent, getDecimalSign());
}
