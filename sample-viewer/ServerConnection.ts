import type { RequestFailure } from "../src/embedded/host/request.ts";
import { isObject, parseJson } from "../src/shared/core/json.ts";
import type { MessageList } from "./messages/MessageList.ts";

interface RequestOptions {
  readonly method?: "GET" | "POST" | "DELETE";
  /** `URLSearchParams` are sent as a form, and other objects as JSON. */
  readonly body?: object | URLSearchParams;
}

/** Sends requests to the dashboard server of this page. */
export class ServerConnection {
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
  async fetchOrShowError(path: string, options?: RequestOptions): Promise<unknown> {
    try {
      return await this.fetchData(path, options);
    } catch (failure) {
      const message = this.handleFailure(Object(failure));
      if (Object(failure).response?.status !== 401) this.#messages.showError(message);
      return undefined;
    }
  }

  /**
   * Returns the decoded answer. Rejects if the request fails, for callers that show the failure themselves.
   */
  async fetchData(path: string, { method, body }: RequestOptions = {}): Promise<unknown> {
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
    const failure: RequestFailure = { message: readErrorMessage(response, answer), response };
    throw failure;
  }

  /**
   * Returns the message for the user about a failed request. If the session has expired, opens the sign-in.
   */
  handleFailure({ message, response }: RequestFailure): string {
    if (response?.status === 401) this.#openSignIn();
    return message ?? "";
  }

  /** Like `handleFailure`, for a request that an embedded view has sent. */
  async handleFailedResponse(response: Response | undefined): Promise<string> {
    const text = await response?.text().catch(() => undefined);
    const answered = response?.status ? response : undefined;
    return this.handleFailure({
      message: readErrorMessage(answered, parseJson(text ?? "")),
      response: answered,
    });
  }

  #openSignIn(): void {
    const login = this.addressOf("Login");
    location.assign(`${login}?ReturnUrl=${encodeURIComponent(this.getPageUrl())}`);
  }
}

function readErrorMessage(response: Response | undefined, answer: unknown): string {
  const errorMessage = isObject(answer) ? answer.errorMessage : undefined;
  if (typeof errorMessage === "string") return errorMessage;
  const key = response ? "UNEXPECTED_UNKNOWN_ERROR" : "SERVER_UNABLE_TO_RESPOND";
  return RESOURCES?.[key] ?? "";
}
