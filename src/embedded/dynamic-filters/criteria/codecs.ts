import type { JsonObject } from "../../../shared/core/json.ts";
import { toDecimalString } from "../../../shared/core/numbers.ts";
import { readText } from "../../../shared/core/readers.ts";
import { formatStoredAmount, toStoredAmount } from "./amounts.ts";

/** Converts one part of a formula between the stored format and that of the dialog. */
export interface Codec<Value> {
  read(node: JsonObject): Value;
  write(value: Value): JsonObject;
}

/** One figure of a measure, such as the sales of the last period. */
export interface MeasureFigure {
  /** The id of the measure. Empty if the stored figure can't be read. */
  readonly id: string;
  readonly label: string;
  /**
   * Selects the figure of this period ("this"), of the last one ("last"), or their difference ("diff",
   * "change").
   */
  readonly parameter: string;
}

const OPENING = "{{<:";
const SEPARATOR = ":><:";
const CLOSING = ":>}}";

/** The server stores a figure as one text, such as `{{<:Sales:><:17:><:this:><:this:>}}`. */
export const figureCodec: Codec<MeasureFigure> = {
  read({ id }) {
    const text = readText(id) ?? "";
    const start = text.startsWith(OPENING) ? OPENING.length : 0;
    const end = text.endsWith(CLOSING) ? -CLOSING.length : undefined;
    const [label = "", measureId = "", parameter = "", ...more] = text
      .slice(start, end)
      .split(SEPARATOR);
    return more.length > 0
      ? { id: measureId, label, parameter }
      : { id: "", label: "", parameter: "this" };
  },
  write: ({ id, label, parameter }) => ({
    nodeType: "variable",
    id: `${OPENING}${[label.replaceAll(SEPARATOR, " "), id, parameter, parameter].join(SEPARATOR)}${CLOSING}`,
  }),
};

/** A number in the page's format. It is always stored with commas between the thousands. */
const amountCodec: Codec<string> = {
  read: ({ value }) =>
    formatStoredAmount(
      typeof value === "number" ? toDecimalString(value) : (readText(value) ?? ""),
    ),
  write: (value) => ({ nodeType: "number", value: toStoredAmount(value) }),
};

/** The minimum or maximum of a range. If it is empty, "1" is used. */
export const boundCodec: Codec<string> = {
  read: (node) => amountCodec.read(node) || "1",
  write: (value) => amountCodec.write(value || "1"),
};

/**
 * Another figure with which a rule compares the tested one. The dialog can't change this figure, and stores
 * it as it was.
 */
export interface ComparedFigure {
  readonly node: JsonObject;
}

export const comparedCodec: Codec<string | ComparedFigure> = {
  read: (node) => (node.nodeType === "variable" ? { node } : amountCodec.read(node)),
  write: (value) => (typeof value === "string" ? amountCodec.write(value) : value.node),
};
