import type { JsonObject } from "../../../shared/core/json.ts";
import { writePlain } from "../../../shared/core/numbers.ts";
import { readText } from "../../../shared/core/readers.ts";
import { showAmount, storeAmount } from "./amounts.ts";

/** One part of a formula: what it is to a user, and how it is kept. */
export interface Form<Value> {
  read(node: JsonObject): Value;
  write(value: Value): JsonObject;
}

/** A measure, and which of its figures is meant. */
export interface Figure {
  /** Of the measure. Empty for a figure that can't be read. */
  readonly id: string;
  readonly label: string;
  /** This period's, last period's, or how they differ. */
  readonly parameter: string;
}

const OPENING = "{{<:";
const SEPARATOR = ":><:";
const CLOSING = ":>}}";

/** The server reads a figure from one text: `{{<:Sales:><:17:><:this:><:this:>}}`. */
export const figureForm: Form<Figure> = {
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

/** A number with the signs of the page. It is stored with commas between its thousands everywhere. */
const amountForm: Form<string> = {
  read: ({ value }) =>
    showAmount(typeof value === "number" ? writePlain(value) : (readText(value) ?? "")),
  write: (value) => ({ nodeType: "number", value: storeAmount(value) }),
};

/** An end of a range that is missing is 1. */
export const boundForm: Form<string> = {
  read: (node) => amountForm.read(node) || "1",
  write: (value) => amountForm.write(value || "1"),
};

/** What a figure is compared with, where that is no number. Such a part is kept as it is. */
export interface Compared {
  readonly node: JsonObject;
}

export const comparedForm: Form<string | Compared> = {
  read: (node) => (node.nodeType === "variable" ? { node } : amountForm.read(node)),
  write: (value) => (typeof value === "string" ? amountForm.write(value) : value.node),
};
