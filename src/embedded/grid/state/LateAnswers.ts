import { type JsonObject, toList, toObject, withoutNulls } from "../../../shared/core/json.ts";
import type { Applied } from "../../host/widgets.ts";
import type { GridHost } from "../GridHost.ts";
import { keyOf } from "../rows/changeRows.ts";
import { readGridRecord } from "./readGridState.ts";

/** What a server may tell only once: when it changes. Rows are told whenever they are asked for. */
const LASTING = ["columns", "rows", "graphIndicators", "rowTotals"] as const;

/**
 * What a server has told of a grid while the page showed something else of it. The rows may be those of
 * before, and are asked for again; all else still holds, unless the page has shown what is newer.
 */
export class LateAnswers {
  /** What the page knew when the server was asked. */
  readonly #before: JsonObject;
  #properties: JsonObject = {};
  #context: JsonObject = {};
  #grid: JsonObject = {};
  /** The server has done what it was asked for. */
  isDone = false;

  constructor({ widgetRecord }: GridHost) {
    const grid = readGridRecord(widgetRecord);
    this.#before = Object.fromEntries(LASTING.map((name) => [name, grid?.get(name)]));
  }

  /** `since` is what the page has shown since the answer was asked for. It may have failed to come. */
  add(answer: JsonObject | undefined, since: readonly Applied[]): void {
    this.isDone ||= answer !== undefined;
    const told = readGrid(answer);
    const lasting = LASTING.flatMap((name) => (told[name] ? [[name, told[name]]] : []));
    const known: JsonObject = { ...this.#grid, ...Object.fromEntries(lasting) };
    const isTakenBack = (name: string) => since.some((each) => takesBack(each, name));
    const shown = Object.assign({}, ...since.map((each) => readGrid(each.answer)));
    const isNewer = this.#isNewer(shown, known);
    const isLeft = ([name]: [string, unknown]) => !isTakenBack(name) && !(isNewer && name in shown);
    this.#grid = Object.fromEntries(Object.entries(known).filter(isLeft));
    this.#properties = { ...this.#properties, ...toObject(answer?.properties) };
    this.#context = { ...this.#context, ...toObject(answer?.context) };
  }

  /** Adds to an answer what it need not repeat. */
  complete(answer: JsonObject): JsonObject {
    const late = { properties: this.#properties, context: this.#context, swapGrid: this.#grid };
    const completed = Object.entries(late).map(([name, fields]) => {
      return [name, { ...fields, ...toObject(answer[name]) }] as const;
    });
    const isTold = ([, fields]: readonly [string, object]) => Object.keys(fields).length > 0;
    return { ...answer, ...Object.fromEntries(completed.filter(isTold)) };
  }

  /**
   * No answer tells when it was made, and no question makes a server tell the whole grid again. But where
   * both have changed the same, the later one has both changes in it, or has taken back those of the
   * other. So this can be wrong after an undone change, until the next answer.
   */
  #isNewer(shown: JsonObject, late: JsonObject): boolean {
    const both = Object.keys(late).filter((name) => name in shown);
    const count = (grid: JsonObject, names: readonly string[]) =>
      names.reduce((sum, name) => sum + countChanges(this.#before[name], grid[name]), 0);
    const hasTakenBack = count(late, Object.keys(late)) === 0;
    return !hasTakenBack && count(shown, both) > count(late, both);
  }
}

/**
 * Whoever tells only what has changed repeats what the page knows for one reason: it was changed, which
 * the page has yet to hear, and changed back.
 */
function takesBack({ answer, changed: { swapGrid } }: Applied, name: string): boolean {
  const isTold = readGrid(answer)[name] !== undefined;
  return isTold && !("type" in answer) && swapGrid !== true && !swapGrid?.[name];
}

function readGrid(answer: object | undefined): JsonObject {
  return withoutNulls(toObject(toObject(answer).swapGrid));
}

function countChanges(before: unknown, after: unknown): number {
  const [old, now] = [listParts(before), listParts(after)];
  const isOther = (id: string) => JSON.stringify(old[id]) !== JSON.stringify(now[id]);
  return Object.keys({ ...old, ...now }).filter(isOther).length;
}

/** Headers and marks by their ids, the order of headers, and the figures of totals by row and column. */
function listParts(value: unknown): JsonObject {
  if (!Array.isArray(value)) {
    const { headerMap, ...others } = toObject(value);
    return { ...toObject(headerMap), ...others };
  }
  const parts = toList<JsonObject>(value).flatMap((row) =>
    Object.entries(row).map(([name, figure]) => [`${keyOf(row)} ${name}`, figure]),
  );
  return Object.fromEntries(parts);
}
