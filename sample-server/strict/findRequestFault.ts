import { type Call, decodePathPart, findRoute } from "../routing.ts";
import { parseJson } from "../widgets/json.ts";
import { alerts } from "./requests/alerts.ts";
import { catalogue } from "./requests/catalogue.ts";
import { collections } from "./requests/collections.ts";
import { dashboards } from "./requests/dashboards.ts";
import { filterSets } from "./requests/filterSets.ts";
import { knowledge } from "./requests/knowledge.ts";
import { members } from "./requests/members.ts";
import { signIn } from "./requests/signIn.ts";
import { updates } from "./requests/updates.ts";
import {
  findFaults,
  findFewestFaults,
  findFieldFaults,
  type KnownRequests,
  type Shape,
} from "./shapes.ts";

const knownRequests: KnownRequests = {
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
export function findRequestFault(call: Call): string | undefined {
  const { request } = call;
  const operation = `${request.method} ${request.operation}`;
  const expected = findRoute(knownRequests, operation);
  if (!expected) return `There is no ${operation}.`;
  const fieldNames = Object.keys(request.rawFields);
  if (request.json !== undefined) fieldNames.push("body");
  const check = (name: string, shape: Shape) => checkField(call, name, shape);
  const faults = findFewestFaults(
    Object.values(expected).map((shape) => findFieldFaults(fieldNames, shape, check)),
  );
  return faults.length === 0 ? undefined : `${operation}: ${faults.join(", ")}`;
}

/** Forms contain only text, so this checks the value as text, and then as JSON. */
function checkField({ request, fields }: Call, name: string, shape: Shape): readonly string[] {
  if (name === "body") return findFaults(request.json, shape, name);
  if (shape.isEncodedTwice && !ENCODED.test(decodePathPart(request.rawFields[name] ?? ""))) {
    return [`${name} is not encoded twice`];
  }
  const text = fields[name];
  const asText = findFaults(text, shape, name);
  return asText.length === 0 ? asText : findFaults(parseJson(text) ?? text, shape, name);
}
