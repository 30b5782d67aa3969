import { expect, onTestFinished, test, vi } from "vitest";
import { SampleServer } from "../../../sample-server/SampleServer.ts";
import { toMinimalAnswer } from "../../../sample-server/strict/toMinimalAnswer.ts";
import { createRandom } from "../../../tests/createRandom.ts";
import { startClient } from "../../../tests/startClient.ts";
import { type JsonObject, parseUriEncodedJson } from "../../shared/core/json.ts";
import type { App } from "../app/App.ts";
import type { Answer, RequestFields } from "../connection/Connection.ts";
import { Filter } from "../widgets/Filter.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import { Dashboard } from "./Dashboard.ts";
import type { DashboardResponse } from "./DashboardResponse.ts";
import { chart, dashboard, slotsOf } from "./dashboardFixture.ts";
import { addDashboardContext } from "./requestFields.ts";

const ROUNDS = 300;
const ACTIONS = 8;
const MAX_ANSWERS = 100;
/** After this many microtasks, all code that waits for an answer has handled it. */
const MICROTASKS = 10;
const IDS = [1, 2, 3, 4];

/** What can happen to a request. */
const OUTCOMES = ["refused", "lost on the way back", "done twice", "done"];
const [REFUSED, LOST, DONE_TWICE, DONE] = [0, 1, 2, 3];

const region = (codes: readonly string[]) => ({
  type: "filterWidget",
  group: "workspace",
  identifier: "1 1",
  keyId: 1,
  dimId: 1,
  members: codes.map((value) => ({ value })),
});

/**
 * Returns what a request says about a widget and the filters, as a text. `EchoServer` returns this text as
 * the widget's figures.
 */
function describeRequest({ widgets, workspaceFilters }: RequestFields, id: number): string {
  const entries = parseUriEncodedJson(String(widgets)) as readonly WidgetParameter[];
  const { downLevels = [], sort } = entries.find((entry) => entry.id === id) ?? {};
  const steps = downLevels.map(({ hostCode }) => hostCode);
  return JSON.stringify([steps, sort?.item2, hostCodesIn(workspaceFilters)]);
}

function hostCodesIn(workspaceFilters: unknown): readonly string[] {
  const { dimension } = parseUriEncodedJson(String(workspaceFilters)) as { dimension: JsonObject };
  // There is only one filter. Its key in this map depends on the server's features.
  const [members = []] = Object.values(dimension) as readonly { readonly value: string }[][];
  return members.map(({ value }) => value);
}

interface ServerBehavior {
  /** Whether an answer also contains other widgets whose figures the request has changed. */
  readonly mentionsOtherWidgets: boolean;
  /** Whether the server sends the data of a widget only when the client requests it. */
  readonly isLazy: boolean;
  /** How an answer marks other widgets as outdated. Only for servers with `isLazy`. */
  readonly outdatedMark?: object;
  readonly write: (answer: object) => unknown;
}

/** The figures before the first change. */
const UNTOUCHED = "[[],null,[]]";

/**
 * A server whose widgets show what the request has said about them. Requests wait until `RandomUser` lets
 * them continue.
 */
class EchoServer {
  readonly #character: ServerBehavior;
  /** The last request that the server has processed. */
  lastRequest: RequestFields = {};
  waitingRequests: {
    readonly fields: RequestFields;
    readonly settle: (answer: Answer<unknown>) => void;
  }[] = [];

  constructor(character: ServerBehavior) {
    this.#character = character;
  }

  open(): DashboardResponse {
    const { isLazy, write } = this.#character;
    const data = isLazy ? { isLoaded: false } : { chart: { told: UNTOUCHED } };
    const widgets = IDS.map((id) => chart(id, data));
    return write(dashboard({ widgets, filterList: [region([])] })) as DashboardResponse;
  }

  readonly requestData = (fields: RequestFields): Promise<Answer<unknown>> =>
    new Promise((settle) => {
      // Other requests of the client are never answered.
      if (fields.resource === "dashboard") this.waitingRequests.push({ fields, settle });
    });

  processRequest(fields: RequestFields): unknown {
    return this.#character.write(this.#answer(fields));
  }

  #answer(fields: RequestFields): JsonObject {
    if (fields.isExpansion) {
      return {
        sid: "s1",
        widgets: [{ id: fields.widgetId, type: "comparative", expandedGrid: {} }],
      };
    }
    const before = this.lastRequest;
    this.lastRequest = fields;
    const requestedIds = fields.widgetId
      ? [Number(fields.widgetId)]
      : JSON.parse(String(fields.widgetIds));
    const { isLazy, outdatedMark = { isLoaded: false }, mentionsOtherWidgets } = this.#character;
    const outdated = IDS.filter(
      (id) =>
        mentionsOtherWidgets &&
        !requestedIds.includes(id) &&
        describeRequest(before, id) !== describeRequest(fields, id),
    );
    const draw = (id: number) => chart(id, { chart: { told: describeRequest(fields, id) } });
    return {
      sid: "s1",
      filterList: [region(hostCodesIn(fields.workspaceFilters))],
      widgets: [
        ...requestedIds.map(draw),
        ...outdated.map((id) => (isLazy ? { id, type: "comparative", ...outdatedMark } : draw(id))),
      ],
    };
  }
}

const failure = (reason: "server" | "network"): Answer<unknown> => ({
  ok: false,
  reason,
  status: 0,
  message: "Not now.",
  data: null,
});

/** Simulates a user who changes an open dashboard at random. */
class RandomUser {
  readonly #app: App;
  readonly #server: EchoServer;
  readonly #random: (limit: number) => number;
  readonly #dashboard: Dashboard;
  readonly log: string[] = [];

  constructor(app: App, seed: number, character: ServerBehavior) {
    this.#app = app;
    this.#server = new EchoServer(character);
    this.#random = createRandom(seed);
    Object.assign(app.connection, { requestData: this.#server.requestData });
    this.#dashboard = new Dashboard(app, this.#server.open(), {
      identifyingFields: {},
      parameters: [],
    });
    this.#server.lastRequest = addDashboardContext(app, this.#dashboard, {});
    this.#dashboard.activate();
  }

  async play(): Promise<void> {
    for (let step = 0; step < ACTIONS; step++) {
      this.#change(step);
      while (this.#random(2) === 0) await this.#answerRandomRequest(this.#random(4));
    }
    await this.#answerAllRequests();
  }

  /** Shows each widget, after the connection was lost and is back. */
  async showEachWidget(): Promise<void> {
    const { layout, refreshAfterReconnect, widgets } = this.#dashboard;
    refreshAfterReconnect();
    // Twice, because the next answer after a lost one may mark widgets as outdated that were already shown.
    for (const widget of [...widgets, ...widgets]) {
      layout.maximizeWidget(widget);
      await this.#answerAllRequests();
    }
  }

  close(): void {
    this.#dashboard.close();
  }

  /**
   * Returns the figures in the widgets, and those that the next request would return. Without `isOfAll`,
   * leaves out widgets that are hidden, loading or have failed.
   */
  compare(isOfAll = false) {
    const { layout, loadStateOf, widgets } = this.#dashboard;
    const next = addDashboardContext(this.#app, this.#dashboard, {});
    const seen = isOfAll ? widgets : layout.visibleWidgets;
    const loaded = seen.filter((widget) => isOfAll || loadStateOf(widget) === undefined);
    return {
      shown: loaded.map(({ chart: drawn, id, isLoaded }) => [id, isLoaded, drawn?.told]),
      told: loaded.map(({ id }) => [id, true, describeRequest(next, id)]),
    };
  }

  async #answerAllRequests(): Promise<void> {
    for (let count = 0; this.#server.waitingRequests.length > 0; count++) {
      if (count > MAX_ANSWERS) throw new Error(`It asks without end:\n${this.log.join("\n")}`);
      await this.#answerRandomRequest(DONE);
    }
  }

  #change(step: number): void {
    const { layout, update, widgets } = this.#dashboard;
    const widget = widgets[this.#random(widgets.length)];
    const sort = { item1: "ASCENDING", item2: `column ${step}` };
    const changes = {
      drill: () => update(widget, { downLevel: { hostCode: `M-${step}` } }),
      sort: () => update(widget, { parameters: { sort } }),
      filter: () => update(undefined, { filters: [new Filter(region([`R-${step}`]))] }),
      expand: () =>
        update(widget, { fields: { isExpansion: true }, mergeOptions: { keepExpansions: true } }),
      turn: () => this.#turn(),
      fill: () => widget && layout.maximizeWidget(widget),
      restore: () => layout.restoreNormalSize(),
    };
    const [name, begin] = Object.entries(changes)[this.#random(7)] ?? [];
    this.log.push(`${name} ${widget?.id}`);
    void begin?.();
  }

  #turn(): void {
    const layout = slotsOf(this.#dashboard);
    const [slot] = layout.slots;
    if (slot) layout.showWidgetInSlot(slot, this.#random(slot.widgets.length));
  }

  /** Answers one of the waiting requests at random. `outcome` is an index in `OUTCOMES`. */
  async #answerRandomRequest(outcome: number): Promise<void> {
    const { waitingRequests } = this.#server;
    const [next] = waitingRequests.splice(this.#random(waitingRequests.length), 1);
    if (!next) return;
    const { fields, settle } = next;
    const requestedIds = fields.widgetId ?? fields.widgetIds;
    this.log.push(
      `${OUTCOMES[outcome]} for ${requestedIds}: ${describeRequest(fields, Number(requestedIds))}`,
    );
    const data = outcome === REFUSED ? null : this.#server.processRequest(fields);
    if (outcome === DONE_TWICE) this.#server.processRequest(fields);
    if (outcome === REFUSED) settle(failure("server"));
    else settle(outcome === LOST ? failure("network") : { ok: true, data });
    for (let turn = 0; turn < MICROTASKS; turn++) await Promise.resolve();
    vi.runOnlyPendingTimers();
  }
}

const ordinaryServer: ServerBehavior = {
  isLazy: true,
  mentionsOtherWidgets: true,
  write: (answer) => answer,
};
const strictServer: ServerBehavior = {
  isLazy: true,
  mentionsOtherWidgets: false,
  write: (answer) => toMinimalAnswer("dashboard/update", answer),
};

test.each<[string, ServerBehavior]>([
  ["an ordinary server", ordinaryServer],
  [
    "a server that only says which charts are outdated",
    { ...ordinaryServer, outdatedMark: { chartDirty: true } },
  ],
  ["a server that sends no more than necessary", strictServer],
  ["a server that sends the data of all widgets at once", { ...ordinaryServer, isLazy: false }],
  ["a server that does so, but sends no more than necessary", { ...strictServer, isLazy: false }],
])(
  "after any order of answers and failures, the widgets show current figures, at %s",
  async (_, character) => {
    const server = new SampleServer();
    server.setFeatures({ lazyLoadWidgets: character.isLazy });
    const { app } = await startClient({ server });
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    for (let seed = 1; seed <= ROUNDS; seed++) {
      const player = new RandomUser(app, seed, character);
      const check = (isOfAll: boolean) => {
        const { shown, told } = player.compare(isOfAll);
        const story = `Seed ${seed}:\n${player.log.join("\n")}`;
        expect(shown, story).toEqual(told);
      };
      await player.play();
      check(false);
      await player.showEachWidget();
      check(true);
      player.close();
    }
  },
);
