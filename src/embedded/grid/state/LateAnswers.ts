import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import type { Applied } from "../../host/widgets.ts";
import type { GridHost } from "../GridHost.ts";
import { keyOf } from "../rows/changeRows.ts";
import { readGridRecord } from "./readGridState.ts";

/** What of a grid is no figure. A server may tell it only once: when it changes. */
const LASTING = ["columns", "rows", "graphIndicators"] as const;

/**
 * What a server has told of a grid while the page showed something else of it. The figures may be those
 * of before, and are asked for again; all else still holds.
 */
export class LateAnswers {
  readonly #host: GridHost;
  #properties: JsonObject = {};
  #grid: JsonObject = {};
  #totals: readonly JsonObject[] = [];
  /** The server has done what it was asked for. */
  isDone = false;

  constructor(host: GridHost) {
    this.#host = host;
  }

  /** `since` is what the page has shown since the answer was asked for. It may have failed to come. */
  add(answer: JsonObject | undefined, since: readonly Applied[]): void {
    this.isDone ||= answer !== undefined;
    const told = toObject(answer?.swapGrid);
    const lasting = LASTING.flatMap((name) => (told[name] ? [[name, told[name]]] : []));
    const known: JsonObject = { ...this.#grid, ...Object.fromEntries(lasting) };
    const isLeft = ([name]: [string, unknown]) => !since.some((each) => takesBack(each, name));
    this.#grid = Object.fromEntries(Object.entries(known).filter(isLeft));
    this.#properties = { ...this.#properties, ...toObject(answer?.properties) };
    if (told.rowTotals) this.#totals = toList<JsonObject>(told.rowTotals);
  }

  /** Adds to an answer what it need not repeat. */
  complete(answer: JsonObject): JsonObject {
    const properties = { ...this.#properties, ...toObject(answer.properties) };
    const swapGrid = { ...this.#grid, ...this.#addTotals(), ...toObject(answer.swapGrid) };
    return {
      ...answer,
      ...(Object.keys(properties).length > 0 && { properties }),
      ...(Object.keys(swapGrid).length > 0 && { swapGrid }),
    };
  }

  /** Those on show are as new, but may lack a column. */
  #addTotals(): JsonObject {
    const shown = toList<JsonObject>(readGridRecord(this.#host.widgetRecord)?.get("rowTotals"));
    if (this.#totals.length === 0 || shown.length === 0) return {};
    const late = new Map(this.#totals.map((row) => [keyOf(row), row]));
    return { rowTotals: shown.map((row) => ({ ...late.get(keyOf(row)), ...row })) };
  }
}

/**
 * Whoever tells only what has changed repeats what the page knows for one reason: it was changed, which
 * the page has yet to hear, and changed back.
 */
function takesBack({ answer, changed }: Applied, name: string): boolean {
  const isWhole = "type" in answer;
  const isTold = toObject(toObject(answer).swapGrid)[name] !== undefined;
  return !isWhole && isTold && changed.swapGrid !== true && !changed.swapGrid?.[name];
}
