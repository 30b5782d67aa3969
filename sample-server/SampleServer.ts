import { alertRoutes } from "./alerts/alertRoutes.ts";
import { formulaRoutes } from "./alerts/formulas.ts";
import { findCurrentAlerts } from "./alerts/sampleAlerts.ts";
import { catalogueChangeRoutes } from "./catalogueChanges.ts";
import { collections } from "./collections/routes.ts";
import { listRoutes } from "./dashboardLists.ts";
import { dashboardRoutes } from "./dashboardRoutes.ts";
import type { DataSet } from "./dataSets.ts";
import { fileRoutes } from "./files.ts";
import { filterSets } from "./filter-sets/filterSets.ts";
import { helpRoutes } from "./help.ts";
import { homeRoutes } from "./home.ts";
import { knowledgeFiles, knowledgeRoutes } from "./knowledge/knowledgeRoutes.ts";
import { locations } from "./locations/routes.ts";
import { mapRoutes } from "./maps/wms.ts";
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
import { authenticationRoutes } from "./sign-in/authentication.ts";
import { identityRoutes } from "./sign-in/identity.ts";
import { userRoutes } from "./sign-in/user.ts";
import { type SimulatedFailure, SimulatedFaults } from "./simulatedFaults.ts";
import { answerStrictly } from "./strict/answerStrictly.ts";
import { findRequestFault } from "./strict/findRequestFault.ts";
import { answerTestCommand } from "./testCommands.ts";
import { dashboardLinkRoutes } from "./viewer/dashboardLinks.ts";
import { loginRoutes } from "./viewer/login.ts";
import { answerViewerRequest } from "./viewer/routes.ts";
import { getViewerDelay } from "./viewer/viewerDelay.ts";

/** What precedes the path of a request: `/server/`, or only `/` for the services under `/api/`. */
const SERVER_PATH = /^\/(?:server(?:\/|$)|(?=api\/))/i;
const TEST_COMMANDS = "__test/";

const publicRoutes: PublicRoutes = {
  ...authenticationRoutes,
  ...identityRoutes,
  ...fileRoutes,
  ...knowledgeFiles,
  ...helpRoutes,
  ...dashboardLinkRoutes,
  ...loginRoutes,
  "viewer/*": answerViewerRequest,
  "api/quickactions/*": answerViewerRequest,
  ...mapRoutes,
};
const signedInRoutes: SignedInRoutes = {
  keepAlive: () => ({}),
  ...userRoutes,
  ...homeRoutes,
  ...filterSets,
  ...knowledgeRoutes,
  ...listRoutes,
  ...catalogueChangeRoutes,
  ...dashboardRoutes,
  ...formulaRoutes,
  ...alertRoutes,
  ...collections,
  ...locations,
};

/**
 * A dashboard server with sample data, for development and tests.
 *
 * Nearly all requests of the phone client go to `/server/mobile.ashx`, as a form with a `resource` and an
 * `action`. The header `instanceId` contains the id of the session. The status 403 means that the server
 * doesn't know this session, or has forgotten it.
 */
export class SampleServer {
  #state = new ServerState();
  #faults = new SimulatedFaults();
  #requests: ReceivedRequest[] = [];
  #refusals: string[] = [];

  /** Rejects like `fetch` if there is no connection or the request is aborted. */
  async answer(request: Request): Promise<Response> {
    const answer =
      request.method === "OPTIONS"
        ? new Response(null, { status: 204 })
        : await this.#processRequest(request);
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

  /** The reasons why the server has refused requests to the strict data set since the start. */
  get refusals(): readonly string[] {
    return this.#refusals;
  }

  /** The current alerts, each with the fields that open the dashboard that explains it. */
  get widgetAlerts() {
    return findCurrentAlerts(this.#state.company, this.#state.catalogue.dashboards);
  }

  /** Clients that listen for alerts get the new ones at once. */
  runAlertJobs(): void {
    this.#state.alerts.runJobs();
  }

  /**
   * Deletes an alert job, as an administrator can. The alerts that it has sent remain, but users can't change
   * them any more.
   */
  deleteAlertJob(jobName: string): void {
    this.#state.alerts.deleteJob(jobName);
  }

  /** Sets the last day with figures, such as "2027-01-01". */
  setToday(today: string): void {
    this.#state.today = today;
  }

  forgetRequests(): void {
    this.#requests = [];
  }

  /** Until the next sign-in, all requests that need a session get the status 403. */
  expireSessions(): void {
    this.#state.sessions.clear();
  }

  /** Forgets what real servers lose in a restart: the sessions, and the handles of open dashboards. */
  restart(): void {
    this.expireSessions();
    this.forgetOpenDashboards();
  }

  /**
   * Forgets the handles of open dashboards, as real servers do when a dashboard has not been used for long.
   */
  forgetOpenDashboards(): void {
    this.#state.openDashboards.clear();
  }

  /** Until `reconnect`, all requests fail as if there were no connection. */
  disconnect(): void {
    this.#faults.isDisconnected = true;
    this.#state.alerts.closeEventStreams();
  }

  reconnect(): void {
    this.#faults.isDisconnected = false;
  }

  /**
   * Delays the answers to an operation, a resource or all requests (`*`). 0 ends the delay. To delay a single
   * answer, pass 1 as `times`. If you end the delay yourself instead, the request may not have arrived yet.
   */
  delay(operation: string, milliseconds: number, times = Number.POSITIVE_INFINITY): void {
    this.#faults.delay(operation, milliseconds, times);
  }

  /**
   * Makes the next requests for an operation, a resource or anything (`*`) fail. By default, it is only one
   * request.
   */
  fail(operation: string, failure: SimulatedFailure = {}): void {
    this.#faults.fail(operation, failure);
  }

  /** Changes features and rights in all data sets. Clients get them at their next sign-in. */
  setFeatures(features: Record<string, unknown>): void {
    for (const dataSet of this.#state.dataSets) Object.assign(dataSet.features, features);
  }

  /** Changes properties of a data set, for example `changeDataSet(DATA_SET.older, { name: "Archive" })`. */
  changeDataSet(index: number, change: Partial<DataSet>): void {
    Object.assign(this.#state.dataSets[index] ?? {}, change);
  }

  reset(): void {
    this.#state = new ServerState();
    this.#faults = new SimulatedFaults();
    this.#requests = [];
    this.#refusals = [];
  }

  async #processRequest(request: Request): Promise<Response> {
    const { pathname, origin } = new URL(request.url);
    const received = await readRequest(request, pathname.replace(SERVER_PATH, ""));
    if (received.path.startsWith(TEST_COMMANDS)) {
      return answerTestCommand(this, received, received.path.slice(TEST_COMMANDS.length));
    }
    this.#requests.push(received);
    const { operation } = received;
    const delay = this.#faults.getNextDelay(operation) + getViewerDelay(received);
    const start = performance.now();
    try {
      const work = () => this.#answerWithoutDelay(received, `${origin}/server`, request.signal);
      return this.#faults.runOrFail(operation, work);
    } finally {
      // Wait after the work, so that a slow answer describes the state at the time of the request.
      await wait(delay, request.signal);
      if (operation.startsWith("viewer/")) {
        this.#state.traces.add(operation, performance.now() - start);
      }
    }
  }

  #answerWithoutDelay(request: ReceivedRequest, baseUrl: string, signal: AbortSignal): Response {
    const state = this.#state;
    const call = { request, fields: request.fields, baseUrl, signal, state };
    const publicRoute = findRoute(publicRoutes, request.operation);
    if (publicRoute) {
      return this.#callHandler(
        state.dataSets[Number(request.fields.serverIndex)],
        call,
        publicRoute,
      );
    }
    const route = findRoute(signedInRoutes, request.operation);
    const session = state.sessions.get(request.headers.instanceid ?? "");
    if (!session) return route ? refuse(403, "The session has expired.") : refuseUnknown(call);
    return this.#callHandler(session.dataSet, { ...call, session }, route ?? refuseUnknown);
  }

  #callHandler<C extends Call>(
    dataSet: DataSet | undefined,
    call: C,
    handler: Handler<C>,
  ): Response {
    if (!dataSet?.isStrict) return toResponse(handler(call));
    const fault = findRequestFault(call);
    if (!fault) return toResponse(answerStrictly(call, handler));
    this.#refusals.push(fault);
    return refuse(400, fault);
  }
}

function refuseUnknown({ request: received }: Call): Response {
  return refuse(404, `There is no ${received.operation}.`);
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

/** Clients can have any origin, because users enter the server's address in them. */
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
