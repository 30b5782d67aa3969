import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { tellPage } from "../../host/events.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { describeUnsaved } from "./describeFigure.ts";
import type { FigureKey } from "./figureKeys.ts";
import { isClearDraft, openFigure, sheetOf } from "./figureSheet.ts";
import { type Draft, type End, end, press, type Step } from "./figures.ts";
import { readEdit } from "./numericEdit.ts";

/**
 * The figures that a user enters in a grid, one after the other: `press` says what each key does to them.
 * Answers, messages and other windows may move or hide the field, and take nothing from it.
 */
export class Entering {
  readonly #grid: GridWidget;
  /** The figure that is being written. */
  draft: Draft | undefined = undefined;
  /** Its user enters figures, and has done nothing else since the first. */
  isUnderWay = false;

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  /** Tells who has a use for the key beyond that. */
  press(
    key: FigureKey,
    cursor: Pick<GridCursor, "place" | "size" | "leadTo">,
    isCaretAtEnd?: boolean,
  ): Step["isFor"] {
    const { draft, isUnderWay } = this;
    if (!isUnderWay && !this.#grid.isForEntering) return "page";
    const { place: at } = cursor;
    const sheet = sheetOf(this.#grid, cursor.size);
    const step = press({ at, draft, isUnderWay }, key, sheet, isCaretAtEnd);
    this.#take(step.draft, step);
    this.isUnderWay = step.isUnderWay;
    if (step.at !== at) cursor.leadTo(step.at);
    return step.isFor;
  }

  /** A double click opens the figure of a cell, if it has one. */
  open(place: GridPlace): boolean {
    const draft = openFigure(this.#grid, place);
    if (!draft) return false;
    this.leave();
    this.draft = draft;
    this.isUnderWay = true;
    return true;
  }

  /** The field holds another text. */
  write(text: string): void {
    if (this.draft) this.draft = { ...this.draft, text, selection: "end", isUnclear: false };
  }

  /** What can't be understood stays, to be put right. */
  finish(): void {
    const { saved } = end(this.draft, isClearDraft);
    if (saved) this.#take(undefined, { saved });
  }

  /** Its user does something else now. */
  leave(): void {
    this.#take(undefined, end(this.draft, isClearDraft));
    this.isUnderWay = false;
  }

  /** Where the member or the column has gone for good, nobody else gets the rest of the figure. */
  dropGone(): void {
    const { draft } = this;
    if (!draft?.cell || !this.#grid.isResting || this.#grid.has(draft.cell.place)) return;
    this.#take({ text: "", selection: "end" }, { lost: draft });
  }

  #take(draft: Draft | undefined, { saved, lost }: End): void {
    this.draft = draft;
    if (lost) {
      tellPage("error", { msg: describeUnsaved(this.#grid, lost.cell?.place, lost.text) });
    }
    if (!saved?.cell) return;
    const { place, sid, shown } = saved.cell;
    const value = readEdit(saved.text, shown, getDecimalSign(), saved.isNew);
    if (value !== undefined) this.#grid.actions.onEdited(place, value, sid);
  }
}
