import type { Connection, RequestFields, RequestOptions } from "./Connection.ts";
import { type HttpRequest, REQUEST_TIMEOUT_MS } from "./HttpClient.ts";

/**
 * An upload may be as slow as this before it times out. A fixed timeout would abort large files, because
 * browsers don't report the progress of uploads.
 */
const SLOWEST_BYTES_PER_MS = 4;

/** The fields are sent as a form or in the query string, and `json` as the body. */
export function buildHttpRequest(
  connection: Pick<Connection, "baseUrl" | "headers">,
  fields: RequestFields,
  options: RequestOptions,
): HttpRequest {
  const { apiPath = "mobile.ashx", file, sendInQuery, isRepeatable, json, mask } = options;
  const { timeoutMs = file && REQUEST_TIMEOUT_MS + file.size / SLOWEST_BYTES_PER_MS } = options;
  const address = `${connection.baseUrl}/${apiPath}`;
  const type = json !== undefined && { "Content-Type": "application/json" };
  const headers = { ...connection.headers, ...type };
  const common = { headers, timeoutMs, isRepeatable };
  if (sendInQuery) {
    return { ...common, address: `${address}?${toQuery(fields)}`, method: sendInQuery };
  }
  const texts = toTextFields(mask === false ? { ...fields, hideMask: true } : fields);
  if (json !== undefined) return { ...common, address, method: "POST", body: JSON.stringify(json) };
  if (texts.length === 0) return { ...common, address, method: "GET" };
  return { ...common, address, method: "POST", body: toForm(texts, file) };
}

function toForm(texts: [name: string, value: string][], file: File | undefined) {
  if (!file) return new URLSearchParams(texts);
  const form = new FormData();
  for (const [name, value] of texts) form.append(name, value);
  form.append("file", file);
  return form;
}

function toQuery(fields: RequestFields): string {
  return toTextFields(fields)
    .map(([name, value]) => `${name}=${value}`)
    .join("&");
}

function toTextFields(fields: RequestFields): [name: string, value: string][] {
  return Object.entries(fields)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => [name, String(value ?? "")]);
}
