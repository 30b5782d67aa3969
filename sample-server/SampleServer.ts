import { alertRoutes } from "./alerts/alertRoutes.ts";
import { formulas } from "./alerts/formulas.ts";
import { findAlerts } from "./alerts/sampleAlerts.ts";
import { collections } from "./collections/routes.ts";
import { dashboard } from "./dashboard.ts";
import type { DataSet } from "./dataSets.ts";
import { type Failure, Faults } from "./faults.ts";
import { files } from "./files.ts";
import { filterSets } from "./filter-sets/filterSets.ts";
import { help } from "./help.ts";
import { home } from "./home.ts";
import { kman, knowledgeFiles } from "./knowledge/kman.ts";
import { listing } from "./listing.ts";
import { locations } from "./locations/routes.ts";
import { wms } from "./maps/wms.ts";
import { type ReceivedRequest, readRequest } from "./requests.ts";
import {
  type Call,
  findRoute,
  type Handler,
  type PublicRoutes,
  refuse,
  type SignedInRoutes,
} from "./routing.ts";
import { ServerState } from "./ServerState.ts";
import { authentication } from "./sign-in/authentication.ts";
import { identity } from "./sign-in/identity.ts";
import { user } from "./sign-in/user.ts";
import { answerStrictly } from "./strict/answerStrictly.ts";
import { checkRequest } from "./strict/checkRequest.ts";
import { answerTestCommand } from "./testCommands.ts";
import { tree } from "./tree.ts";
import { latenessOf } from "./viewer/lateness.ts";
import { links } from "./viewer/links.ts";
import { login } from "./viewer/login.ts";
import { answerViewer } from "./viewer/routes.ts";

/** Some of it lies beside the address that users type. */
const PREFIX = /^\/(?:server(?:\/|$)|(?=api\/))/i;
const TEST_COMMANDS = "__test/";

const publicRoutes: PublicRoutes = {
  ...authentication,
  ...identity,
  ...files,
  ...knowledgeFiles,
  ...help,
  ...links,
  ...login,
  "viewer/*": answerViewer,
  "api/quickactions/*": answerViewer,
  ...wms,
};
const signedInRoutes: SignedInRoutes = {
  keepAlive: () => ({}),
  ...user,
  ...home,
  ...filterSets,
  ...kman,
  ...listing,
  ...tree,
  ...dashboard,
  ...formulas,
  ...alertRoutes,
  ...collections,
  ...locations,
};

/**
 * A dashboard server with sample data: for the first run of the client, and for its tests.
 *
 * Nearly everything goes to `/server/mobile.ashx`, as a form that names a `resource` and an
 * `action`. The client sends the `instanceId` of its session as a header; 403 means that the
 * session is not known (any more).
 */
export class SampleServer {
  #state = new ServerState();
  #faults = new Faults();
  #requests: ReceivedRequest[] = [];
  #refusals: string[] = [];

  /** Rejects, as `fetch` does, when there is no connection or the request is given up. */
  async answer(request: Request): Promise<Response> {
    const answer =
      request.method === "OPTIONS"
        ? new Response(null, { status: 204 })
        : await this.#work(request);
    allowOtherOrigins(request, answer);
    return answer;
  }

  /** All requests since the start or the last `forgetRequests`, the oldest first. */
  get requests(): readonly ReceivedRequest[] {
    return this.#requests;
  }

  /** The received requests of one operation, such as `dashboard/open` or `keepAlive`. */
  requestsFor(operation: string): readonly ReceivedRequest[] {
    return this.#requests.filter((request) => request.operation === operation);
  }

  /** What the strict data set has not taken since the start, each with its reason. */
  get refusals(): readonly string[] {
    return this.#refusals;
  }

  /** What a client opens to show the dashboard that an alert is about. */
  get widgetAlerts() {
    return findAlerts(this.#state.company, this.#state.catalogue.dashboards);
  }

  /** Has all alert jobs look at the figures now. Whoever listens is told of what they find. */
  runAlertJobs(): void {
    this.#state.alerts.runJobs();
  }

  /** An administrator deletes an alert. What it has sent stays, but can't be changed any more. */
  deleteAlertJob(jobName: string): void {
    this.#state.alerts.deleteJob(jobName);
  }

  /** Has figures up to this day from now on, such as "2027-01-01". */
  startDay(today: string): void {
    this.#state.today = today;
  }

  forgetRequests(): void {
    this.#requests = [];
  }

  /** Everything that needs a session is answered with 403 until the next sign-in. */
  expireSessions(): void {
    this.#state.sessions.clear();
  }

  /** Forgets what is not kept for good: who is signed in, and the handles of open dashboards. */
  restart(): void {
    this.expireSessions();
    this.closeDashboards();
  }

  /** Forgets nothing but the handles of open dashboards, as a server may once nobody has used them for long. */
  closeDashboards(): void {
    this.#state.opened.clear();
  }

  /** From now on there is no connection to this server. */
  goDark(): void {
    this.#faults.isDark = true;
    this.#state.alerts.hangUp();
  }

  goLight(): void {
    this.#faults.isDark = false;
  }

  /**
   * Holds back the answers to an operation, a resource or everything (`*`); 0 ends that. What is asked
   * takes a moment to arrive: for a single late answer, say once, and leave the end to the server.
   */
  delay(match: string, milliseconds: number, times = Number.POSITIVE_INFINITY): void {
    this.#faults.delay(match, milliseconds, times);
  }

  /** Spoils the next answers to an operation, a resource or everything (`*`). */
  fail(match: string, failure: Failure = {}): void {
    this.#faults.fail(match, failure);
  }

  /** Switches features and rights of all data sets; a client learns of it as it signs in. */
  setFeatures(features: Record<string, unknown>): void {
    for (const dataSet of this.#state.dataSets) Object.assign(dataSet.features, features);
  }

  /** Gives a data set other properties. `DATA_SET` names the positions. */
  changeDataSet(index: number, change: Partial<DataSet>): void {
    Object.assign(this.#state.dataSets[index] ?? {}, change);
  }

  /** Forgets everything and starts anew. */
  reset(): void {
    this.#state = new ServerState();
    this.#faults = new Faults();
    this.#requests = [];
    this.#refusals = [];
  }

  async #work(request: Request): Promise<Response> {
    const { pathname, origin } = new URL(request.url);
    const received = await readRequest(request, pathname.replace(PREFIX, ""));
    if (received.path.startsWith(TEST_COMMANDS)) {
      return answerTestCommand(this, received, received.path.slice(TEST_COMMANDS.length));
    }
    this.#requests.push(received);
    const { operation } = received;
    const delay = this.#faults.delayOf(operation) + latenessOf(received);
    const start = performance.now();
    try {
      const work = () => this.#route(received, `${origin}/server`, request.signal);
      return this.#faults.answerTo(operation, work);
    } finally {
      // A slow answer tells how things stood when it was asked for.
      await wait(delay, request.signal);
      if (operation.startsWith("viewer/")) {
        this.#state.traces.add(operation, performance.now() - start);
      }
    }
  }

  #route(request: ReceivedRequest, base: string, signal: AbortSignal): Response {
    const state = this.#state;
    const call = { request, fields: request.fields, base, signal, state };
    const publicRoute = findRoute(publicRoutes, request.operation);
    if (publicRoute) {
      return this.#answer(state.dataSets[Number(request.fields.serverIndex)], call, publicRoute);
    }
    const route = findRoute(signedInRoutes, request.operation);
    const session = state.sessions.get(request.headers.instanceid ?? "");
    if (!session) return route ? refuse(403, "The session has expired.") : refuseUnknown(call);
    return this.#answer(session.dataSet, { ...call, session }, route ?? refuseUnknown);
  }

  #answer<C extends Call>(dataSet: DataSet | undefined, call: C, route: Handler<C>): Response {
    if (!dataSet?.isStrict) return toResponse(route(call));
    const fault = checkRequest(call.request);
    if (!fault) return toResponse(answerStrictly(call, route));
    this.#refusals.push(fault);
    return refuse(400, fault);
  }
}

function refuseUnknown({ request }: Call): Response {
  return refuse(404, `There is no ${request.operation}.`);
}

function toResponse(answer: unknown): Response {
  return answer instanceof Response ? answer : Response.json(answer);
}

function wait(milliseconds: number, signal: AbortSignal): Promise<void> {
  if (signal.aborted) return Promise.reject(signal.reason);
  if (milliseconds === 0) return Promise.resolve();
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, milliseconds);
    signal.addEventListener("abort", () => {
      clearTimeout(timer);
      reject(signal.reason);
    });
  });
}

/** A client may come from anywhere, since its user types the server's address. */
function allowOtherOrigins(request: Request, { headers }: Response): void {
  const origin = request.headers.get("origin");
  if (!origin) return;
  headers.set("access-control-allow-origin", origin);
  headers.set("access-control-allow-credentials", "true");
  headers.set("access-control-allow-headers", "instanceId, content-type");
  headers.set("access-control-allow-methods", "GET, POST, PUT, DELETE");
  headers.set("access-control-expose-headers", "Link");
  headers.set("vary", "Origin");
}
