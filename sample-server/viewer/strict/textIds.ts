import type { Call } from "../../routing.ts";
import { parseJson, toFields } from "../../widgets/json.ts";

/*
 * In the strict data set, all ids are sent as text, and pages send them back like that. The server itself
 * uses numbers, so this file converts ids in requests and answers.
 */

/**
 * Matches `id`, and names such as `keyId`. Ids of date setups are always text, and `widgetId` may have to be
 * a number, so these are left out.
 */
const ID_NAME = /^id$|(?<![dD]ateSetup|[wW]idget)Id$/;
const NUMBER = /^-?\d+$/;

export function writeIds(value: unknown): unknown {
  return mapIds(value, (id) => (typeof id === "number" ? String(id) : id));
}

/** Converts the ids in a JSON body, and in those fields of a form that contain JSON. */
export function readIds({ request, fields, ...others }: Call): Call {
  const read = (value: unknown) =>
    mapIds(value, (id) => (typeof id === "string" && NUMBER.test(id) ? Number(id) : id));
  const readText = (text = "") => {
    const inner = parseJson(text);
    return typeof inner === "object" ? JSON.stringify(read(inner)) : text;
  };
  const inForm = Object.entries(fields).map(([name, text]) => [name, readText(text)]);
  return {
    ...others,
    request: { ...request, json: read(request.json) },
    fields: Object.fromEntries(inForm),
  };
}

function mapIds(value: unknown, map: (id: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map((each) => mapIds(each, map));
  if (typeof value !== "object" || value === null) return value;
  const written = Object.entries(toFields(value)).map(([name, inner]) => [
    name,
    ID_NAME.test(name) && typeof inner !== "object" ? map(inner) : mapIds(inner, map),
  ]);
  return Object.fromEntries(written);
}
