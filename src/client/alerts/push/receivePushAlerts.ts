import { type Reader, readObject, readText, readWord } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { Answer } from "../../connection/Connection.ts";
import { describeDevice } from "./registration.ts";

const RETRY_MS = 30_000;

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
  while (!signal.aborted) {
    const answer = await register(app, signal);
    const { eventStream } = (answer.ok && readRegistration(answer.data)) || {};
    const isLineLost = !answer.ok && answer.reason === "network";
    if (!eventStream && !isLineLost) return;
    if (eventStream) await follow(app, eventStream, startedAt, signal);
    await wait(RETRY_MS, signal);
  }
}

async function register(
  { connection, device: { push }, user }: App,
  signal: AbortSignal,
): Promise<Answer<unknown>> {
  const json = describeDevice(user.userName, await push.register(), push.owner);
  return connection.requestData(
    {},
    { apiPath: "api/alerts/registration", json, mask: false, isQuiet: true, signal },
  );
}

async function follow(
  app: App,
  eventStream: string,
  startedAt: number,
  signal: AbortSignal,
): Promise<void> {
  const { alerts, connection, device, session } = app;
  const listen = (turn: AbortSignal) => {
    // Nobody may have been on the line for a while, and the server says nothing twice.
    if (Date.now() - startedAt >= RETRY_MS) alerts.catchUp();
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

function wait(milliseconds: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, milliseconds);
    signal.addEventListener("abort", () => {
      clearTimeout(timer);
      resolve();
    });
  });
}
