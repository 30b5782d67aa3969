import type { Call } from "../../routing.ts";
import { parse, toFields } from "../../widgets/json.ts";

/*
 * With the strict data set, all ids are texts. Pages and views know them by these, and bring them back
 * so. The server itself counts with numbers, so it turns them at its door.
 */

/** Such as `id` and `keyId`. Those of dates are texts here, too, and `widgetId` may have to be a number. */
const ID_NAME = /^id$|(?<![dD]ateSetup|[wW]idget)Id$/;
const NUMBER = /^-?\d+$/;

export function writeIds(value: unknown): unknown {
  return mapIds(value, (id) => (typeof id === "number" ? String(id) : id));
}

/** A body of JSON, or a form, in which some fields are JSON. */
export function readIds({ request, fields, ...others }: Call): Call {
  const read = (value: unknown) =>
    mapIds(value, (id) => (typeof id === "string" && NUMBER.test(id) ? Number(id) : id));
  const readText = (text = "") => {
    const inner = parse(text);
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
