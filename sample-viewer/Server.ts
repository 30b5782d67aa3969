import type { RequestFailure } from "../src/embedded/host/request.ts";
import { isObject, parseJson } from "../src/shared/core/json.ts";
import type { MessageList } from "./messages/MessageList.ts";

interface Question {
  readonly method?: "GET" | "POST" | "DELETE";
  /** A form is sent as such, anything else as JSON. */
  readonly body?: object | URLSearchParams;
}

/** The dashboard server that this page belongs to, and that it has its own figures from. */
export class Server {
  readonly #messages: MessageList;
  instanceId = "";

  constructor(messages: MessageList) {
    this.#messages = messages;
  }

  /** The full address of a path, of which the parts are encoded. */
  readonly addressOf = (...path: readonly (string | readonly string[])[]): string =>
    new URL(path.flat().join("/"), document.baseURI).href;

  /** Where this page stands, as seen from the server's pages for large screens. */
  readonly getPageUrl = (): string => `./${location.search}${location.hash}`;

  /** Gives the decoded answer. Without one the user has been told, or is asked to sign in. */
  async ask(path: string, question?: Question): Promise<unknown> {
    try {
      return await this.send(path, question);
    } catch (failure) {
      const message = this.explain(Object(failure));
      if (Object(failure).response?.status !== 401) this.#messages.fail(message);
      return undefined;
    }
  }

  /** Gives the decoded answer, or rejects for a view, which deals with the failure itself. */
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

  /** Why a request has failed, for the user. Without a session, the sign-in follows. */
  explain({ message, response }: RequestFailure): string {
    if (response?.status === 401) this.#signIn();
    return message ?? "";
  }

  /** The same for a request of a view. */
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
