import { type JsonObject, toList, toObject, withoutNulls } from "../../../shared/core/json.ts";
import type { AppliedAnswer } from "../../host/widgets.ts";
import type { GridHost } from "../GridHost.ts";
import { rowKeyOf } from "../rows/changeRows.ts";
import { readGridRecord } from "./readGridState.ts";

/**
 * Servers may send these fields only once, when they change. They send the rows whenever these are requested.
 */
const FIELDS_SENT_ONCE = ["columns", "rows", "graphIndicators", "rowTotals"] as const;

/**
 * If the host page changes the grid while a request is running, the rows in the answer may be outdated, so
 * the request is repeated. But the server may not send the other fields again. So this collects them, unless
 * the host page has received newer ones.
 */
export class OutdatedAnswers {
  /** The values that the fields in `FIELDS_SENT_ONCE` had before the request. */
  readonly #before: JsonObject;
  #properties: JsonObject = {};
  #context: JsonObject = {};
  #grid: JsonObject = {};
  /** Whether the server has done what was requested, although its answer was outdated. */
  isDone = false;

  constructor({ widgetRecord }: GridHost) {
    const grid = readGridRecord(widgetRecord);
    this.#before = Object.fromEntries(FIELDS_SENT_ONCE.map((name) => [name, grid?.get(name)]));
  }

  /**
   * Collects the fields of an outdated answer. `answer` is undefined if the request has failed. `pageAnswers`
   * are the answers that the host page has applied since the request was sent.
   */
  add(answer: JsonObject | undefined, pageAnswers: readonly AppliedAnswer[]): void {
    this.isDone ||= answer !== undefined;
    const answerFields = readSwapGrid(answer);
    const sentOnce = FIELDS_SENT_ONCE.flatMap((name) =>
      answerFields[name] ? [[name, answerFields[name]]] : [],
    );
    const known: JsonObject = { ...this.#grid, ...Object.fromEntries(sentOnce) };
    const wasReverted = (name: string) => pageAnswers.some((each) => isReverted(each, name));
    const pageFields = Object.assign({}, ...pageAnswers.map((each) => readSwapGrid(each.answer)));
    const isNewer = this.#arePageFieldsNewer(pageFields, known);
    const isStillValid = ([name]: [string, unknown]) =>
      !wasReverted(name) && !(isNewer && name in pageFields);
    this.#grid = Object.fromEntries(Object.entries(known).filter(isStillValid));
    this.#properties = { ...this.#properties, ...toObject(answer?.properties) };
    this.#context = { ...this.#context, ...toObject(answer?.context) };
  }

  /** Adds the collected fields to the last answer, because the server may not send them again. */
  addCollectedFields(answer: JsonObject): JsonObject {
    const late = { properties: this.#properties, context: this.#context, swapGrid: this.#grid };
    const completed = Object.entries(late).map(([name, fields]) => {
      return [name, { ...fields, ...toObject(answer[name]) }] as const;
    });
    const hasFields = ([, fields]: readonly [string, object]) => Object.keys(fields).length > 0;
    return { ...answer, ...Object.fromEntries(completed.filter(hasFields)) };
  }

  /**
   * Whether the host page has newer fields than the collected ones. Answers have no timestamp, so the fields
   * with more changes since the request count as newer. If the user has undone a change, this can be wrong
   * until the next answer.
   */
  #arePageFieldsNewer(pageFields: JsonObject, collectedFields: JsonObject): boolean {
    const commonNames = Object.keys(collectedFields).filter((name) => name in pageFields);
    const count = (grid: JsonObject, names: readonly string[]) =>
      names.reduce((sum, name) => sum + countChanges(this.#before[name], grid[name]), 0);
    const hasReverted = count(collectedFields, Object.keys(collectedFields)) === 0;
    return !hasReverted && count(pageFields, commonNames) > count(collectedFields, commonNames);
  }
}

/**
 * Whether a field was changed and then changed back. Otherwise, servers that send only changed fields would
 * not send a value that the host page already has.
 */
function isReverted({ answer, changed: { swapGrid } }: AppliedAnswer, name: string): boolean {
  const isSent = readSwapGrid(answer)[name] !== undefined;
  return isSent && !("type" in answer) && swapGrid !== true && !swapGrid?.[name];
}

function readSwapGrid(answer: object | undefined): JsonObject {
  return withoutNulls(toObject(toObject(answer).swapGrid));
}

function countChanges(before: unknown, after: unknown): number {
  const [old, now] = [splitIntoParts(before), splitIntoParts(after)];
  const isOther = (id: string) => JSON.stringify(old[id]) !== JSON.stringify(now[id]);
  return Object.keys({ ...old, ...now }).filter(isOther).length;
}

/**
 * Splits a field into its smallest parts, such as one header or one figure, so that `countChanges` can count
 * how many have changed.
 */
function splitIntoParts(value: unknown): JsonObject {
  if (!Array.isArray(value)) {
    const { headerMap, ...others } = toObject(value);
    return { ...toObject(headerMap), ...others };
  }
  const parts = toList<JsonObject>(value).flatMap((row) =>
    Object.entries(row).map(([name, figure]) => [`${rowKeyOf(row)} ${name}`, figure]),
  );
  return Object.fromEntries(parts);
}
