import { observeFields } from "../../../shared/core/observeFields.ts";
import { tellPage } from "../../host/events.ts";
import { getSid } from "../../host/page.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { describeUnsaved } from "./describeFigure.ts";
import { isModifier } from "./figureKeys.ts";
import {
  type EditStart,
  isClear,
  isFigureKey,
  readEdit,
  startEdit,
  writeAs,
} from "./numericEdit.ts";

/** A figure that a user is entering. */
export interface Entry {
  readonly at: GridPlace;
  /** The dashboard that the figure belongs to. The next one may open before it is entered. */
  readonly sid: string | undefined;
  /** What the cell held before. */
  readonly shown: unknown;
  readonly start: EditStart;
}

/**
 * What is entered belongs to a member and a column, wherever these stand by now, and ends only by what its
 * user does. Answers, messages and other windows may move or hide the field, and take nothing from it.
 */
export class Entering {
  readonly #grid: GridWidget;
  /** What a figure begins with has begun nothing, as a sign never does. The rest of it doesn't either. */
  isTypingInVain = false;
  entry: Entry | undefined = undefined;
  /** Its user enters figures, one after the other, and has done nothing else since the first. */
  isUnderWay = false;
  /** What has been typed by now. */
  text = "";
  /** It can't be told what the text means. */
  isUnclear = false;

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  /** Tells whether the key is for a figure, and begins to enter one where it can. Without one, it was a click. */
  begin(at: GridPlace | undefined, key?: string): boolean {
    if (key !== undefined && isModifier(key)) return false;
    const isOfFigure = isFigureKey(key ?? "");
    // Enter ends it, and does nothing else then.
    const isRest = this.isTypingInVain && (isOfFigure || key === "Enter");
    const entry = at && !isRest ? this.#start(at, key) : undefined;
    this.isTypingInVain = isOfFigure && !entry;
    // A list may begin with what is for nobody. The rest of it goes on here all the same. A sign alone
    // may be a shortcut of the page.
    const isOfList = this.isTypingInVain && /^\d$/.test(key ?? "");
    if (isOfList && this.#grid.isForEntering) this.isUnderWay = true;
    if (!entry) return isRest;
    this.finish();
    this.entry = entry;
    this.isUnderWay = true;
    this.type(entry.start.text);
    return true;
  }

  #start(at: GridPlace, key: string | undefined): Entry | undefined {
    if (!this.#grid.canEdit(at)) return undefined;
    const sign = getDecimalSign();
    const told = at.line.row?.[at.def.colId];
    const sent = this.#grid.sentFigures.find(at);
    const shown = sent === undefined ? told : writeAs(told, sent, sign);
    const start = startEdit(shown, sign, key);
    return start && { at, sid: getSid(), shown, start };
  }

  /** Another cell is meant now. */
  goOn(): void {
    this.isTypingInVain = false;
  }

  type(text: string): void {
    this.text = text;
    this.isUnclear = false;
  }

  /** What can't be understood stays, to be put right. */
  finish(): void {
    const { entry, text } = this;
    if (!entry) return;
    const sign = getDecimalSign();
    this.isUnclear = !isClear(text, entry.shown, sign);
    if (this.isUnclear) return;
    this.entry = undefined;
    const value = readEdit(text, entry.shown, sign);
    if (value !== undefined) this.#grid.actions.onEdited(entry.at, value, entry.sid);
  }

  /** Its user does something else now. */
  leave(): void {
    this.finish();
    this.#drop();
    this.isUnderWay = false;
  }

  giveUp(): void {
    this.entry = undefined;
  }

  /** Where the member or the column has gone for good, nobody else gets the figure. */
  dropGone(): void {
    const { entry } = this;
    if (!entry || !this.#grid.isResting || this.#grid.has(entry.at)) return;
    this.#drop();
    this.isTypingInVain = true;
  }

  /** Nothing that was typed goes without a word. */
  #drop(): void {
    const { entry, text } = this;
    if (!entry) return;
    this.giveUp();
    tellPage("error", { msg: describeUnsaved(entry.at, text) });
  }
}
