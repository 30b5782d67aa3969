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
 * The figures that a user enters in a grid, one after the other. `figures.ts` says what each event does to
 * them; answers, messages and other windows may move or hide the field, and take nothing from it.
 */
export class Entering {
  readonly #grid: GridWidget;
  /** What `figures.ts` has made of all that was typed. */
  figures: Figures = { isUnderWay: false };
  /** Where that has led. The grid may be drawn anew meanwhile. */
  marked: Mark | undefined = undefined;
  /** Its user has pressed on another row after a figure. The list may go on there. */
  #isGoingOn = false;
  /** What was lost since its user has looked at the screen. */
  #losses: readonly string[] = [];

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  /** The figure that is being written. */
  get draft(): Draft | undefined {
    return this.figures.draft;
  }

  /** Where it is written. What is drawn for the cell alone need not follow each letter. */
  get cell(): FigureCell | undefined {
    return this.draft?.cell;
  }

  /** Its user enters figures, and has done nothing else since the first. */
  get isUnderWay(): boolean {
    return this.figures.isUnderWay;
  }

  /** Members are to stay where they are. */
  get isHolding(): boolean {
    return this.isUnderWay || this.#isGoingOn;
  }

  /** The next key may be a figure. */
  get isPossible(): boolean {
    return this.isUnderWay || this.#grid.isForEntering;
  }

  /** Tells who has a use for the key beyond that. */
  press(key: FigureKey, cursor: Cursor, isCaretAtEnd?: boolean): KeyStep["isFor"] {
    if (!this.isPossible) return "page";
    const { place: at } = cursor;
    const step = press({ ...this.figures, at }, key, this.#sheetOf(cursor), isCaretAtEnd);
    this.#take(step);
    if (step.at !== at) cursor.leadTo(step.at);
    this.marked = cursor.marked;
    return step.isFor;
  }

  /** Tells whether the marked cell has a figure, which a double click opens. */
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

  /** The same on the way to another row. */
  goOn(): void {
    this.#isGoingOn = this.isHolding;
    this.#take(leave(this.figures));
  }

  /** An answer has come, and more may be on its way. */
  dropGone(): void {
    const { cell } = this;
    if (cell && this.#grid.isResting && !this.#grid.has(cell.place)) this.#take(drop(this.figures));
  }

  /** Pages show one message at a time, and nobody who looks at the paper reads the first one. */
  tellLoss(message: string): void {
    this.#losses = [...this.#losses, message];
    tellPage("error", { msg: this.#losses.join("\n") });
  }

  /** Its user has pressed something, or a key that was for no figure. */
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
    // Until these have come, only who has pointed to a row knows which one it is.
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

/** What a cell holds, or is to hold as soon as the server has its figure. */
function readShown(grid: GridWidget, place: GridPlace): unknown {
  const told = place.line.row?.[place.def.colId];
  const sent = grid.sentFigures.find(place);
  return sent === undefined ? told : writeAs(told, sent, getDecimalSign());
}
