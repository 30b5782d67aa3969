import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { callPage, tellPage } from "../../host/events.ts";
import { reportFailure } from "../../host/failures.ts";
import { isSameId } from "../../host/HostApi.ts";
import { forOpenDashboard, getSid, watchDashboard } from "../../host/page.ts";
import { addressOf, isPassing, type RequestFailure, requestFields } from "../../host/request.ts";
import { hearApplied } from "../../host/widgets.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import { describeFigure, describeUnsaved } from "./describeFigure.ts";
import { writeAs } from "./numericEdit.ts";

interface Sent {
  readonly value: number;
  readonly isSettled: Promise<void>;
}

/**
 * The figures that were entered, until the server has settled them. They are sent at once, beside all that
 * is asked about the grid. So what the server tells with one may be older than what is on show by then.
 */
export class SentFigures {
  readonly #grid: GridWidget;
  /** The last one of each cell. */
  readonly #waiting = new Map<string, Sent>();
  #sent = 0;
  /** The last one whose answer was shown. */
  #shown = 0;
  /** The same when the server was last asked for the grid as a whole. */
  #caughtUp = 0;
  /** The page is just told what follows from a figure. */
  isTelling = false;
  /** Some answer was not shown, or not whole. */
  #isBehind = false;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  /** The server has not got all of them, as far as is known. */
  get isWaiting(): boolean {
    return this.#waiting.size > 0;
  }

  /** What a cell is to hold, while it still shows the figure before. */
  find(place: GridPlace): number | undefined {
    return this.#waiting.get(cellOf(place))?.value;
  }

  /** The server works out what follows from the figure. `sid` names its dashboard. */
  async save(place: GridPlace, value: number, sid = getSid()): Promise<void> {
    const cell = cellOf(place);
    const body = { ...describeFigure(this.#grid, place), value, dashboardSid: sid };
    // Two for one cell could reach the server in the other order.
    const isSettled = this.#send(body, place, this.#waiting.get(cell));
    const sent = { value, isSettled };
    this.#waiting.set(cell, sent);
    await isSettled;
    if (this.#waiting.get(cell) === sent) this.#waiting.delete(cell);
    if (!this.#isBehind || this.#waiting.size > 0) return;
    this.#isBehind = false;
    if (watchDashboard(sid)()) await this.#catchUp();
  }

  async #send(
    body: { readonly dashboardSid: string | undefined; readonly value: number },
    place: GridPlace,
    before: Sent | undefined,
  ): Promise<void> {
    if (before) await before.isSettled;
    this.#sent += 1;
    const turn = this.#sent;
    const address = addressOf("api", "userdefineddata", "updatedata");
    const change = this.#watch();
    try {
      const asked = requestFields(address, { method: "POST", body });
      const answer = await forOpenDashboard(asked, body.dashboardSid);
      const readRow = () => this.#grid.findLine(place.line.key)?.top.row;
      const row = readRow();
      const isOutdated = change.isSeen();
      if (answer) this.#show(answer, turn, isOutdated);
      // Of a grid without end, servers may tell the part that was looked at last.
      const isMissing = row !== undefined && row === readRow();
      // Another figure may have reached the server before this one, and its answer come after.
      const isFollowed = this.#waiting.size > 1;
      this.#isBehind ||= isOutdated || isMissing || isFollowed;
    } catch (failure) {
      const told = place.line.row?.[place.def.colId];
      const text = writeAs(told, body.value, getDecimalSign());
      const message = describeUnsaved(this.#grid, place, text);
      if (!isPassing(failure)) return reportFailure(failure, message);
      // The answer alone may have been lost.
      this.#isBehind = true;
      const { isOutdated }: RequestFailure = Object(failure);
      reportFailure({ message, isOutdated });
    } finally {
      change.end();
    }
  }

  /** Tells whether the grid was changed otherwise, or the page has shown something else of it. */
  #watch() {
    const { host, wishes } = this.#grid;
    const { changes } = wishes;
    let isOther = false;
    const end = hearApplied(host.widgetRecord, ({ answer }) => {
      isOther ||= !this.isTelling && Boolean(toObject(answer).swapGrid);
    });
    return { end, isSeen: () => isOther || wishes.changes !== changes };
  }

  #show(answer: JsonObject, turn: number, isOutdated: boolean): void {
    if (turn < this.#shown) return;
    this.#shown = turn;
    const { widgetId } = this.#grid.host;
    this.#tell(() =>
      tellPage("processDashboardContext", isOutdated ? withoutGrid(answer, widgetId) : answer),
    );
  }

  /** Rows were taken over that may be older than what is on show. News of the page come again by themselves. */
  onOutdated(): void {
    if (this.#shown > this.#caughtUp) void this.#catchUp();
  }

  /** Asks once more what the server has of the grid by now. */
  async #catchUp(): Promise<void> {
    const { host, rows, source, wishes } = this.#grid;
    await wishes.add({
      isQuiet: true,
      isReading: true,
      describe: () => {
        this.#caughtUp = this.#shown;
        return source.describeAll();
      },
      take: (answer) => {
        this.#tell(() => host.updateWidget(answer));
        rows.outdate();
      },
    });
  }

  #tell(tell: () => void): void {
    this.isTelling = true;
    // A fault of the page is none of the figure, which the server has.
    callPage(tell);
    this.isTelling = false;
  }
}

function cellOf({ line, def }: GridPlace): string {
  return JSON.stringify([def.colId, line.key]);
}

/** All else that follows from the figure. */
function withoutGrid(answer: JsonObject, widgetId: unknown): JsonObject {
  const widgets = toObjects(answer.widgets).map(({ swapGrid, ...widget }) =>
    isSameId(widget.id, widgetId) ? widget : { ...widget, swapGrid },
  );
  return { ...answer, ...(answer.widgets !== undefined && { widgets }) };
}
