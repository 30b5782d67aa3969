import type { RequestFailure } from "../src/embedded/host/request.ts";
import { isObject, parseJson } from "../src/shared/core/json.ts";
import type { MessageList } from "./messages/MessageList.ts";

interface Question {
  readonly method?: "GET" | "POST" | "DELETE";
  /** `URLSearchParams` are sent as a form, and other objects as JSON. */
  readonly body?: object | URLSearchParams;
}

/** Sends requests to the dashboard server of this page. */
export class Server {
  readonly #messages: MessageList;
  instanceId = "";

  constructor(messages: MessageList) {
    this.#messages = messages;
  }

  /** Returns the full address of a path. The parts of the path must already be encoded. */
  readonly addressOf = (...path: readonly (string | readonly string[])[]): string =>
    new URL(path.flat().join("/"), document.baseURI).href;

  /** Returns the address of this page, relative to the start page of the web viewer. */
  readonly getPageUrl = (): string => `./${location.search}${location.hash}`;

  /**
   * Returns the decoded answer. If the request fails, shows a message or the sign-in, and returns undefined.
   */
  async ask(path: string, question?: Question): Promise<unknown> {
    try {
      return await this.send(path, question);
    } catch (failure) {
      const message = this.explain(Object(failure));
      if (Object(failure).response?.status !== 401) this.#messages.fail(message);
      return undefined;
    }
  }

  /**
   * Returns the decoded answer. Rejects if the request fails, for callers that show the failure themselves.
   */
  async send(path: string, { method, body }: Question = {}): Promise<unknown> {
    const isForm = body instanceof URLSearchParams;
    const response = await fetch(this.addressOf(path), {
      method: method ?? (body ? "POST" : "GET"),
      headers: {
        "api-version": "1.0",
        ...(this.instanceId && { InstanceID: this.instanceId }),
        ...(body && !isForm && { "Content-Type": "application/json" }),
      },
      body: isForm || !body ? (body ?? null) : JSON.stringify(body),
    }).catch(() => undefined);
    const answer = parseJson((await response?.text().catch(() => undefined)) ?? "");
    if (response?.ok && answer !== undefined) return answer;
    const failure: RequestFailure = { message: describeFailure(response, answer), response };
    throw failure;
  }

  /**
   * Returns the message for the user about a failed request. If the session has expired, opens the sign-in.
   */
  explain({ message, response }: RequestFailure): string {
    if (response?.status === 401) this.#signIn();
    return message ?? "";
  }

  /** Like `handleFailure`, for a request that an embedded view has sent. */
  async explainFailure(response: Response | undefined): Promise<string> {
    const text = await response?.text().catch(() => undefined);
    const given = response?.status ? response : undefined;
    return this.explain({
      message: describeFailure(given, parseJson(text ?? "")),
      response: given,
    });
  }

  #signIn(): void {
    const login = this.addressOf("Login");
    location.assign(`${login}?ReturnUrl=${encodeURIComponent(this.getPageUrl())}`);
  }
}

function describeFailure(response: Response | undefined, answer: unknown): string {
  const own = isObject(answer) ? answer.errorMessage : undefined;
  if (typeof own === "string") return own;
  const key = response ? "UNEXPECTED_UNKNOWN_ERROR" : "SERVER_UNABLE_TO_RESPOND";
  return RESOURCES?.[key] ?? "";
}
