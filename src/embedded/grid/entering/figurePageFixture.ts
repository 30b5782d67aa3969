import { onTestFinished, vi } from "vitest";
import { ViewerRecord } from "../../../../sample-viewer/dashboard/ViewerRecord.ts";
import { ViewerEvents } from "../../../../sample-viewer/services/ViewerEvents.ts";
import "../../main.tsx";
import { type JsonObject, toObject, toObjects } from "../../../shared/core/json.ts";
import { openDashboard } from "../../host/viewerFixture.ts";
import { loadEmbeddedTexts } from "../../text/embeddedTexts.ts";
import { findOrCreateGrid } from "../GridWidget.ts";

const FIGURES = "api/userdefineddata/updatedata";
/** The column in which users enter figures. */
const FIGURE_COLUMN = "own_figure";
const UPDATE = "updateWidgetContext";
const WAIT_MS = 30_000;

/** The last digit of a figure decides what happens to it. Figures with other digits are saved. */
const OUTCOMES: Readonly<Record<string, "refused" | "lost" | "answer lost">> = {
  "0": "refused",
  "9": "lost",
  "8": "answer lost",
};

const outcomeOf = (value: number) => OUTCOMES[String(value).at(-1) ?? ""];

/** Also true if only the answer is lost. */
export function isSavedByServer(value: number): boolean {
  const outcome = outcomeOf(value);
  return outcome === undefined || outcome === "answer lost";
}

/** Simulates a slow connection. Requests and answers wait until the test lets them through, in any order. */
class SlowConnection {
  readonly #send: typeof fetch;
  /** All figures that the page has sent. The server may not have received them yet. */
  readonly sent: unknown[] = [];
  #waiting: readonly (() => void)[] = [];
  /** The last figure that the server has saved for each member. */
  readonly saved: Record<string, number> = {};

  constructor(send: typeof fetch) {
    this.#send = send;
  }

  get length(): number {
    return this.#waiting.length;
  }

  release(index: number): void {
    const next = this.#waiting[index];
    this.#waiting = this.#waiting.filter((each) => each !== next);
    next?.();
  }

  readonly fetch: typeof fetch = async (address, init) => {
    const isFigure = String(address).endsWith(FIGURES);
    const { value, focusPath } = toObject(isFigure ? JSON.parse(String(init?.body)) : {});
    const outcome = isFigure ? outcomeOf(Number(value)) : undefined;
    if (isFigure) this.sent.push(value);
    await this.#wait();
    if (outcome === "refused") return Response.json({ message: "This month is closed." });
    if (outcome === "lost") throw new TypeError("Failed to fetch");
    const answer = await this.#send(address, init);
    if (isFigure) this.saved[nameMember(focusPath)] = Number(value);
    await this.#wait();
    if (outcome) throw new TypeError("Failed to fetch");
    return answer;
  };

  #wait(): Promise<void> {
    return new Promise((resolve) => {
      this.#waiting = [...this.#waiting, resolve];
    });
  }
}

/** Returns the host codes from the first level down to the member, such as "R-1/S-4". */
function nameMember(path: unknown): string {
  const steps: unknown = typeof path === "string" ? JSON.parse(path) : path;
  return toObjects(steps)
    .map(({ hostCode }) => hostCode)
    .join("/");
}

interface Settings {
  readonly title: string;
  /** The number of rows that are expanded at the start. */
  readonly opened?: number;
  /** The column after the one for figures. By default, the figures are in the last column. */
  readonly neighbour?: string;
  readonly hasTotals?: boolean;
  /** Whether the rows are sorted by the entered figures. */
  readonly isSorted?: boolean;
}

/** Shows a grid of the sample server in which figures can be entered. Removes it at the end of the test. */
export async function openFigureGrid(settings: Settings) {
  const { title, opened = 0, neighbour, hasTotals = true, isSorted = false } = settings;
  const { send, sid, widgets } = await openDashboard("Grids on Large Screens");
  const found = widgets.find((widget) => widget.title === title) ?? {};
  const ask = async (fields: Readonly<Record<string, string>>): Promise<JsonObject> => {
    const body = new URLSearchParams({ ...fields, SID: sid, widgetId: String(found.id) });
    return (await send("DataHandler.ashx", { method: "POST", body })).json();
  };
  const record = new ViewerRecord(found);
  const apply = (answer: object) => record.apply(answer);
  if (neighbour)
    apply(await ask({ action: "movecolumns", oldIndex: FIGURE_COLUMN, newIndex: neighbour }));
  const sums = { hideGridTotals: !hasTotals, hideGridAverages: !hasTotals };
  apply(await ask({ action: UPDATE, properties: JSON.stringify(sums) }));
  const sort = JSON.stringify([{ property: FIGURE_COLUMN, direction: "DESC" }]);
  if (isSorted) apply(await ask({ action: UPDATE, sort }));

  const connection = new SlowConnection((address, init) => send(String(address), init));
  const events = new ViewerEvents();
  events.on("error", ({ msg }) => MessageBox.error(msg));
  events.on("processDashboardContext", (answer) => {
    const all = toObjects(toObject(answer).widgets);
    all.filter(({ id }) => id === found.id).forEach(apply);
  });
  vi.stubGlobal("fetch", connection.fetch);
  vi.stubGlobal("GlobalEvents", events);
  vi.stubGlobal("WidgetUtil", { updateWidgetWithContext: apply });
  vi.stubGlobal("RESOURCES", await loadEmbeddedTexts("english"));
  vi.stubGlobal("RuntimeConfig", { getAPIUrl: (path: string) => path, getSID: () => sid });

  const { createView, mount, unmount, states, containers } = EmbeddedViews;
  const element = document.createElement("div");
  element.style.cssText = "display:grid;grid:300px/380px";
  document.body.append(element);
  const view = createView(states.GridState, null, createView(containers.GridContainer));
  const widget = createView(states.WidgetState, { widgetRecord: record }, view);
  mount(createView(states.AppState, { hostApi: { handleWidgetResponse: apply } }, widget), element);
  onTestFinished(() => {
    unmount(element);
    element.remove();
    vi.unstubAllGlobals();
  });
  const scroller = await vi.waitUntil(() => element.querySelector(".widgetgrid-scroller"), WAIT_MS);
  const grid = findOrCreateGrid({ widgetRecord: record } as never);
  for (const member of grid.rows.lines.slice(0, opened)) grid.rowExpansion.toggle(member);
  await vi.waitUntil(() => {
    connection.release(0);
    return grid.isIdle;
  }, WAIT_MS);

  const { rows, columns } = grid;
  /** Columns without figures are hidden, so count the visible ones again each time. */
  const sheet = {
    totals: hasTotals ? 2 : 0,
    get members() {
      return rows.lines.length;
    },
    get columns() {
      return columns.shownColumns.length;
    },
    get own() {
      return columns.shownColumns.findIndex(({ def }) => def.colId === FIGURE_COLUMN);
    },
    findMember: (row: number) => nameMember(rows.lines[row]?.row?.path) || undefined,
  };
  return {
    line: connection,
    element,
    scroller,
    sheet,
    /**
     * Whether everything has loaded. A pause between two answers doesn't prove that, because the server may
     * need longer for the next one.
     */
    get isIdle() {
      return connection.length === 0 && !grid.sentFigures.hasPendingFigures && grid.isIdle;
    },
    /** Whether everything has loaded, except for the answers to figures. */
    get isGridIdle() {
      return grid.isIdle;
    },
    /** Returns the cells for figures that the user can click. */
    async findCells(): Promise<readonly Element[]> {
      if (!scroller.isConnected) throw new Error("The grid is gone.");
      // Columns become wider with the entered figures, so scroll to the right place first.
      scroller.scrollTo({ left: columns.shownColumns[sheet.own]?.left ?? 0 });
      await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
      const selector = `[data-pane=middle-rows] [aria-colindex="${sheet.own + 1}"]`;
      return [...element.querySelectorAll(selector)].filter((cell) => {
        const { left, top, width, height } = cell.getBoundingClientRect();
        return cell.contains(document.elementFromPoint(left + width / 2, top + height / 2));
      });
    },
    /** The figures of all members in the grid. `readSaved` returns those at the server. */
    readShown: () => readFigures(rows.lines.map(({ row = {} }) => row)),
    async readSaved() {
      const { swapGrid } = await ask({ action: UPDATE, newGridPage: "1" });
      return readFigures(toObjects(toObject(swapGrid).records));
    },
  };
}

/** Returns the figures of these rows and of the rows below them, by member. */
function readFigures(rows: readonly JsonObject[]): JsonObject {
  const all = rows.flatMap((row) => [row, ...toObjects(row.children)]);
  return Object.fromEntries(all.map((row) => [nameMember(row.path), row[FIGURE_COLUMN] ?? ""]));
}
