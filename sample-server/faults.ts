export interface Failure {
  /** The HTTP status of the answer. The default is 500. 0 breaks the connection. */
  status?: number;
  /** A text is sent unchanged, such as an HTML page or incomplete JSON. Anything else is sent as JSON. */
  body?: unknown;
  /** The number of requests that fail. The default is 1. */
  times?: number;
  /** The server does the work, and only its answer is lost. */
  isDone?: boolean;
}

/** The delays and failures that a test has requested. */
export class Faults {
  #delays: { match: string; milliseconds: number; times: number }[] = [];
  #failures: (Required<Failure> & { match: string })[] = [];
  isDark = false;

  delay(match: string, milliseconds: number, times: number): void {
    const others = this.#delays.filter((delay) => delay.match !== match);
    this.#delays = [...others, { match, milliseconds, times }];
  }

  fail(match: string, { status = 500, body = {}, times = 1, isDone = false }: Failure): void {
    this.#failures.push({ match, status, body, times, isDone });
  }

  delayOf(operation: string): number {
    const delays = this.#delays.filter(({ match }) => matches(match, operation));
    for (const delay of delays) delay.times -= 1;
    this.#delays = this.#delays.filter(({ times }) => times > 0);
    return Math.max(0, ...delays.map(({ milliseconds }) => milliseconds));
  }

  /** Does the work, or returns a failure that a test has requested. Throws if the connection breaks. */
  answerTo(operation: string, work: () => Response): Response {
    if (this.isDark) throw new ConnectionBroken();
    const failure = this.#failures.find(({ match }) => matches(match, operation));
    if (!failure) return work();
    failure.times -= 1;
    this.#failures = this.#failures.filter(({ times }) => times > 0);
    if (failure.isDone) work();
    if (failure.status === 0) throw new ConnectionBroken();
    return toResponse(failure);
  }
}

// `dashboard` matches all actions of this resource, and `*` matches every request. Within a path, `*` matches
// one segment: `viewer/api/dashboards/*/layout`.
function matches(match: string, operation: string): boolean {
  const given = operation.toLowerCase().split("/");
  const wanted = match.toLowerCase().split("/");
  return wanted.every((part, index) => part === "*" || part === given[index]);
}

function toResponse({ status, body }: Required<Failure>): Response {
  if (typeof body !== "string") return Response.json(body, { status });
  const type = body.trimStart().startsWith("<") ? "text/html" : "application/json";
  return new Response(body, { status, headers: { "content-type": `${type}; charset=utf-8` } });
}

/** The error with which `fetch` rejects if there is no connection. */
export class ConnectionBroken extends TypeError {
  constructor() {
    super("Failed to fetch");
  }
}
