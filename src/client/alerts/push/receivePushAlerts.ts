import { type Reader, readObject, readText, readWord } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { Answer, RequestOptions } from "../../connection/Connection.ts";
import { isBusy, isPassing } from "../../connection/Failure.ts";
import type { Device } from "../../device/Device.ts";
import { describeDevice } from "./registration.ts";

const SHORTEST_PAUSE_MS = 15_000;
/** After so many failures, the pause grows no more. */
const MAX_DOUBLINGS = 3;

/** The answer to a registration. */
interface Registration {
  /** Where browsers hear of alerts. Without it, only devices do. */
  readonly eventStream?: string;
}

interface PushAlert {
  readonly title?: string;
  readonly message?: string;
  readonly jobRunHistoryId: string;
  readonly resultGroupId?: string;
}

const readRegistration: Reader<Registration> = readObject<Registration>({ eventStream: readText });
const readPushAlert: Reader<PushAlert> = readObject<PushAlert>(
  {
    title: readWord,
    message: readWord,
    jobRunHistoryId: (given) => readWord(given) || undefined,
    resultGroupId: readWord,
  },
  "jobRunHistoryId",
);

/** Has the server send the user's alerts to this device, until the signal ends it. */
export async function receivePushAlerts(app: App, signal: AbortSignal): Promise<void> {
  const startedAt = Date.now();
  let failures = 0;
  while (!signal.aborted) {
    const answer = await register(app, { signal, isRetry: failures > 0 });
    const { eventStream } = (answer.ok && readRegistration(answer.data)) || {};
    // While a server starts, its host may answer with a page of any status. Only data are its own word.
    const isAway = !answer.ok && (isBusy(answer) || (isPassing(answer) && answer.data === null));
    if (!eventStream && !isAway) return;
    if (eventStream) await follow(app, eventStream, startedAt, signal);
    failures = eventStream ? 0 : failures + 1;
    if (await isCalled(app.device, pauseAfter(failures), signal)) failures = 0;
  }
}

/**
 * A server that stops cuts everybody off in the same moment. So each client comes back in one of its own,
 * over a time that is the longer, the longer the server has been away.
 */
function pauseAfter(failures: number): number {
  return SHORTEST_PAUSE_MS * 2 ** Math.min(failures, MAX_DOUBLINGS) * (1 + 2 * Math.random());
}

async function register(
  { connection, device: { push }, user }: App,
  options: RequestOptions,
): Promise<Answer<unknown>> {
  const json = describeDevice(user.userName, await push.register(), push.owner);
  return connection.requestService("api/alerts/registration", {
    json,
    mask: false,
    ...options,
  });
}

async function follow(
  app: App,
  eventStream: string,
  startedAt: number,
  signal: AbortSignal,
): Promise<void> {
  const { alerts, connection, device, session } = app;
  const listen = (turn: AbortSignal) => {
    // Nobody may have been on the line for a while, and the server says nothing twice. The clock may have
    // been set back since.
    if (Math.abs(Date.now() - startedAt) >= SHORTEST_PAUSE_MS) alerts.catchUp();
    return connection.followEvents(eventStream, turn);
  };
  const hear = (message: unknown) => {
    const alert = readPushAlert(message);
    if (alert) show(app, alert);
  };
  await device.push.listen({ name: `alerts ${session.visit?.name}`, listen, hear }, signal);
}

function show({ alerts, device }: App, alert: PushAlert): void {
  const { title = "", message = "", jobRunHistoryId, resultGroupId } = alert;
  const names = [jobRunHistoryId, ...(resultGroupId ? [resultGroupId] : [])];
  alerts.unreadCount += 1;
  void alerts.history.refresh();
  const hash = `#alerts/${names.map(encodeURIComponent).join("/")}`;
  void device.push.notify({ title, text: message, hash });
}

/**
 * Waits, and tells whether the user or the line has come back before the time was over. That happens to
 * each client by itself: nobody has to wait then for the sake of the server.
 */
function isCalled({ life }: Device, milliseconds: number, signal: AbortSignal): Promise<boolean> {
  return new Promise((resolve) => {
    const waiting = new AbortController();
    const end = (isEarly: boolean) => {
      clearTimeout(timer);
      waiting.abort();
      resolve(isEarly);
    };
    const timer = setTimeout(end, milliseconds, false);
    signal.addEventListener("abort", () => end(false), { signal: waiting.signal });
    life.on("resume", () => end(true), waiting.signal);
    life.on("online", () => end(true), waiting.signal);
  });
}
