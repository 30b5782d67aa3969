import { parseJson } from "./widgets/json.ts";

export interface ReceivedRequest {
  readonly method: string;
  /**
   * The path below the server's address, such as `Mobile.ashx`, in the upper and lower case of the request.
   */
  readonly path: string;
  /** A short name for what the client requests, such as `dashboard/open`. See `nameOperation`. */
  readonly operation: string;
  readonly headers: Readonly<Record<string, string>>;
  /**
   * The decoded fields of the query and the form. A field that the client has encoded wrongly may be missing.
   */
  readonly fields: Readonly<Record<string, string>>;
  /** The same fields before decoding. */
  readonly rawFields: Readonly<Record<string, string>>;
  readonly json: unknown;
  /** The uploaded file of a multipart form. */
  readonly file?: File;
}

/** Clients encode the values of these fields, and then encode the whole form. */
const ENCODED_TWICE = new Set([
  "username",
  "password",
  "newPassword",
  "widgets",
  "filterSelections",
  "workspaceFilters",
]);

export async function readRequest(request: Request, path: string): Promise<ReceivedRequest> {
  const type = request.headers.get("content-type") ?? "";
  const hasParts = type.startsWith("multipart/form-data");
  const content = await (hasParts ? readParts(request) : readBody(request, type.includes("json")));
  return {
    method: request.method,
    path,
    operation: nameOperation(path, content.fields),
    headers: Object.fromEntries(request.headers),
    ...content,
  };
}

type RequestContent = Pick<ReceivedRequest, "fields" | "rawFields" | "json" | "file">;

async function readBody(request: Request, isJson: boolean): Promise<RequestContent> {
  const body = await request.text();
  const rawFields = {
    ...splitFields(new URL(request.url).search.slice(1)),
    ...(isJson ? {} : splitFields(body)),
  };
  return { fields: decodeFields(rawFields), rawFields, json: isJson ? parseJson(body) : undefined };
}

async function readParts(request: Request): Promise<RequestContent> {
  const parts = [...(await request.formData())];
  const texts = parts.filter((part): part is [string, string] => typeof part[1] === "string");
  const fields = Object.fromEntries(texts);
  const file = parts.find(([name]) => name === "file")?.[1];
  return {
    fields,
    rawFields: fields,
    json: undefined,
    ...(file instanceof File && { file }),
  };
}

const DATA_HANDLER = /^viewer\/DataHandler\.ashx$/i;

/**
 * Returns a short name for a request: `dashboard/open` for a resource and its action, `keepAlive`, or
 * otherwise the path, such as `mobileconfig.json`.
 */
function nameOperation(path: string, fields: Readonly<Record<string, string>>): string {
  if (DATA_HANDLER.test(path)) return `${path}/${fields.action ?? ""}`.toLowerCase();
  if (path.toLowerCase() !== "mobile.ashx") return path.toLowerCase();
  if (fields.testSession) return "keepAlive";
  return `${fields.resource ?? ""}/${fields.action ?? findImpliedAction(fields)}`;
}

/** Some requests have no `action`. Their other fields show what the client wants. */
function findImpliedAction(fields: Readonly<Record<string, string>>): string {
  if (fields.resource === "authentication") return fields.isSSO ? "singleSignOn" : "login";
  if (fields.resource === "home" && fields.requestGlobalFilter) return "globalFilters";
  if (fields.resource === "filter") return findFilterSetAction(fields);
  return fields.infoType ?? "";
}

function findFilterSetAction(fields: Readonly<Record<string, string>>): string {
  if (fields.filterSetSelections ?? fields.selections) return "save";
  if (fields.deletedFilterSetName) return "delete";
  return fields.newFilterSetName === undefined ? "load" : "rename";
}

function splitFields(text: string): Record<string, string> {
  const pairs = text.split("&").filter((pair) => pair.includes("="));
  return Object.fromEntries(
    pairs.map((pair) => {
      const end = pair.indexOf("=");
      return [decode(pair.slice(0, end)) ?? "", pair.slice(end + 1)];
    }),
  );
}

function decodeFields(rawFields: Readonly<Record<string, string>>): Record<string, string> {
  const fields: Record<string, string> = {};
  for (const [name, raw] of Object.entries(rawFields)) {
    const decodedOnce = decode(raw.replaceAll("+", " "));
    // Filters from a link are encoded only once.
    const isPlain = !ENCODED_TWICE.has(name) || /^[[{]/.test(decodedOnce ?? "");
    const value = isPlain ? decodedOnce : decode(decodedOnce ?? "");
    if (value !== undefined) fields[name] = value;
  }
  return fields;
}

function decode(text: string): string | undefined {
  try {
    return decodeURIComponent(text);
  } catch {
    return undefined;
  }
}
