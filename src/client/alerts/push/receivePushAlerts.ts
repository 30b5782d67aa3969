import {
  type Reader,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { Answer, RequestOptions } from "../../connection/Connection.ts";
import { isServerBusy, isTemporary } from "../../connection/Failure.ts";
import type { Device } from "../../device/Device.ts";
import { buildDeviceRegistration } from "./buildDeviceRegistration.ts";

const MIN_PAUSE_MS = 15_000;
/** After this many failures, the pause between two attempts no longer doubles. */
const MAX_DOUBLINGS = 3;

/** The server's answer when a device registers for alerts. */
interface Registration {
  /**
   * The address at which browsers receive alerts. Without it, the server can only send them to native apps.
   */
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
    title: readTextOrNumber,
    message: readTextOrNumber,
    jobRunHistoryId: (data) => readTextOrNumber(data) || undefined,
    resultGroupId: readTextOrNumber,
  },
  "jobRunHistoryId",
);

/** Receives the user's alerts on this device, until the signal aborts. */
export async function receivePushAlerts(app: App, signal: AbortSignal): Promise<void> {
  const startedAt = Date.now();
  let failures = 0;
  while (!signal.aborted) {
    const answer = await register(app, { signal, isRetry: failures > 0 });
    const { eventStream } = (answer.ok && readRegistration(answer.data)) || {};
    if (!eventStream && !isServerStarting(answer)) return;
    if (eventStream) await listenForAlerts(app, eventStream, startedAt, signal);
    if (signal.aborted) return;
    failures = eventStream ? 0 : failures + 1;
    if (await waitUntilResumed(app.device, randomPauseMs(failures), signal)) failures = 0;
  }
}

/**
 * While a server is starting, its host may answer with an HTML page and any status. Only an answer with data
 * is from the server itself.
 */
function isServerStarting(answer: Answer<unknown>): boolean {
  return !answer.ok && (isServerBusy(answer) || (isTemporary(answer) && answer.data === null));
}

/**
 * When a server stops, all clients lose their connection at the same moment. A random pause prevents them
 * from reconnecting all at once. Its length grows with the number of failures.
 */
function randomPauseMs(failures: number): number {
  return MIN_PAUSE_MS * 2 ** Math.min(failures, MAX_DOUBLINGS) * (1 + 2 * Math.random());
}

async function register(
  { connection, device: { push }, user }: App,
  options: RequestOptions,
): Promise<Answer<unknown>> {
  const json = buildDeviceRegistration(user.userName, await push.register(), push.identity);
  return connection.requestService("api/alerts/registration", {
    json,
    mask: false,
    ...options,
  });
}

async function listenForAlerts(
  app: App,
  eventStream: string,
  startedAt: number,
  signal: AbortSignal,
): Promise<void> {
  const { alerts, connection, device, session } = app;
  const listen = (turn: AbortSignal) => {
    // The server sends each alert only once, so some may have been lost while no tab was connected.
    // `Math.abs`, because the clock may have been set back.
    if (Math.abs(Date.now() - startedAt) >= MIN_PAUSE_MS) alerts.refresh();
    return connection.streamEvents(eventStream, turn);
  };
  const onMessage = (message: unknown) => {
    const alert = readPushAlert(message);
    if (alert) showAlert(app, alert);
  };
  await device.push.listen({ name: `alerts ${session.visit?.name}`, listen, onMessage }, signal);
}

function showAlert({ alerts, device }: App, alert: PushAlert): void {
  const { title = "", message = "", jobRunHistoryId, resultGroupId } = alert;
  const names = [jobRunHistoryId, ...(resultGroupId ? [resultGroupId] : [])];
  alerts.unreadCount += 1;
  void alerts.history.refreshIfOpen();
  const hash = `#alerts/${names.map(encodeURIComponent).join("/")}`;
  void device.push.notify({ title, text: message, hash });
}

/**
 * Returns true if the wait has ended early, because the user came back to the client or the device found a
 * network. This happens to each client at a different moment, so it doesn't overload the server.
 */
function waitUntilResumed(
  { lifecycle }: Device,
  milliseconds: number,
  signal: AbortSignal,
): Promise<boolean> {
  return new Promise((resolve) => {
    const waiting = new AbortController();
    const end = (isEarly: boolean) => {
      clearTimeout(timer);
      waiting.abort();
      resolve(isEarly);
    };
    const timer = setTimeout(end, milliseconds, false);
    signal.addEventListener("abort", () => end(false), { signal: waiting.signal });
    lifecycle.on("resume", () => end(true), waiting.signal);
    lifecycle.on("online", () => end(true), waiting.signal);
  });
}
