import type { ReceivedRequest } from "../requests.ts";
import { decode, findRoute } from "../routing.ts";
import { parse } from "../widgets/json.ts";
import questions from "./requests.json" with { type: "json" };
import { compareFields, type Field, findClosest, findFaults, type RecordShape } from "./shapes.ts";

/** By method and operation all that can be asked there, each with its fields. */
const known: Readonly<Record<string, Readonly<Record<string, RecordShape>>>> = questions;

const ENCODED = /^(?:[\w.!~*'()-]|%[\da-f]{2})*$/i;

/** Says what a server that takes only what it knows has against a request; nothing if all is well. */
export function checkRequest(request: ReceivedRequest): string | undefined {
  const operation = `${request.method} ${request.operation}`;
  const expected = findRoute(known, operation);
  if (!expected) return `There is no ${operation}.`;
  const given = Object.keys(request.rawFields);
  if (request.json !== undefined) given.push("body");
  const check = (field: Field) => checkField(request, field);
  const faults = findClosest(
    Object.values(expected).map((shape) => compareFields(given, shape, check)),
  );
  return faults.length === 0 ? undefined : `${operation}: ${faults.join(", ")}`;
}

/** A form has only texts. What they mean, their shape tells. */
function checkField(
  request: ReceivedRequest,
  { name, shape, isEncoded }: Field,
): readonly string[] {
  if (name === "body") return findFaults(request.json, shape, name);
  if (isEncoded && !ENCODED.test(decode(request.rawFields[name] ?? ""))) {
    return [`${name} is not encoded twice`];
  }
  const text = request.fields[name];
  const asText = findFaults(text, shape, name);
  return asText.length === 0 ? asText : findFaults(parse(text) ?? text, shape, name);
}
