import type { ReceivedRequest } from "../requests.ts";
import { decode, findRoute } from "../routing.ts";
import { parse } from "../widgets/json.ts";
import { alerts } from "./requests/alerts.ts";
import { catalogue } from "./requests/catalogue.ts";
import { collections } from "./requests/collections.ts";
import { dashboards } from "./requests/dashboards.ts";
import { filterSets } from "./requests/filterSets.ts";
import { knowledge } from "./requests/knowledge.ts";
import { members } from "./requests/members.ts";
import { signIn } from "./requests/signIn.ts";
import { updates } from "./requests/updates.ts";
import { compareFields, findClosest, findFaults, type Questions, type Shape } from "./shapes.ts";

const known: Questions = {
  ...signIn,
  ...catalogue,
  ...dashboards,
  ...updates,
  ...members,
  ...filterSets,
  ...collections,
  ...knowledge,
  ...alerts,
};

const ENCODED = /^(?:[\w.!~*'()-]|%[\da-f]{2})*$/i;

/** Returns why a strict server refuses the request. Undefined if it accepts the request. */
export function checkRequest(request: ReceivedRequest): string | undefined {
  const operation = `${request.method} ${request.operation}`;
  const expected = findRoute(known, operation);
  if (!expected) return `There is no ${operation}.`;
  const given = Object.keys(request.rawFields);
  if (request.json !== undefined) given.push("body");
  const check = (name: string, shape: Shape) => checkField(request, name, shape);
  const faults = findClosest(
    Object.values(expected).map((shape) => compareFields(given, shape, check)),
  );
  return faults.length === 0 ? undefined : `${operation}: ${faults.join(", ")}`;
}

/** Forms contain only text, so this checks the value as text, and then as JSON. */
function checkField(request: ReceivedRequest, name: string, shape: Shape): readonly string[] {
  if (name === "body") return findFaults(request.json, shape, name);
  if (shape.isEncoded && !ENCODED.test(decode(request.rawFields[name] ?? ""))) {
    return [`${name} is not encoded twice`];
  }
  const text = request.fields[name];
  const asText = findFaults(text, shape, name);
  return asText.length === 0 ? asText : findFaults(parse(text) ?? text, shape, name);
}
