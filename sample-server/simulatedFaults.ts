export interface SimulatedFailure {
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
export class SimulatedFaults {
  #delays: { match: string; milliseconds: number; times: number }[] = [];
  #failures: (Required<SimulatedFailure> & { match: string })[] = [];
  isDisconnected = false;

  delay(pattern: string, milliseconds: number, times: number): void {
    const others = this.#delays.filter((delay) => delay.match !== pattern);
    this.#delays = [...others, { match: pattern, milliseconds, times }];
  }

  fail(
    pattern: string,
    { status = 500, body = {}, times = 1, isDone = false }: SimulatedFailure,
  ): void {
    this.#failures.push({ match: pattern, status, body, times, isDone });
  }

  getNextDelay(operation: string): number {
    const delays = this.#delays.filter(({ match }) => matchesOperation(match, operation));
    for (const delay of delays) delay.times -= 1;
    this.#delays = this.#delays.filter(({ times }) => times > 0);
    return Math.max(0, ...delays.map(({ milliseconds }) => milliseconds));
  }

  /** Does the work, or returns a failure that a test has requested. Throws if the connection breaks. */
  runOrFail(operation: string, work: () => Response): Response {
    if (this.isDisconnected) throw new ConnectionError();
    const failure = this.#failures.find(({ match }) => matchesOperation(match, operation));
    if (!failure) return work();
    failure.times -= 1;
    this.#failures = this.#failures.filter(({ times }) => times > 0);
    if (failure.isDone) work();
    if (failure.status === 0) throw new ConnectionError();
    return toResponse(failure);
  }
}

// `dashboard` matches all actions of this resource, and `*` matches every request. Within a path, `*` matches
// one segment: `viewer/api/dashboards/*/layout`.
function matchesOperation(pattern: string, operation: string): boolean {
  const operationParts = operation.toLowerCase().split("/");
  const patternParts = pattern.toLowerCase().split("/");
  return patternParts.every((part, index) => part === "*" || part === operationParts[index]);
}

function toResponse({ status, body }: Required<SimulatedFailure>): Response {
  if (typeof body !== "string") return Response.json(body, { status });
  const type = body.trimStart().startsWith("<") ? "text/html" : "application/json";
  return new Response(body, { status, headers: { "content-type": `${type}; charset=utf-8` } });
}

/** The error with which `fetch` rejects if there is no connection. */
export class ConnectionError extends TypeError {
  constructor() {
    super("Failed to fetch");
  }
}
