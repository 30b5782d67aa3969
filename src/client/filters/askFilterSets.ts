import { readObject, readText } from "../../shared/core/readers.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";

const readRefusal = readObject({ errorMessage: readText });

/** Asks about kept filter sets. The server tells from the fields what is wanted. */
export async function askFilterSets(app: App, fields: RequestFields): Promise<Answer<unknown>> {
  const answer = await app.dashboards.ask(
    { resource: "filter", ...fields },
    { isStatusEnough: true },
  );
  const message = answer.ok && readRefusal(answer.data)?.errorMessage;
  // Some refusals come as good answers.
  if (!message) return answer;
  return { ok: false, reason: "server", status: 200, message, data: answer.data };
}
