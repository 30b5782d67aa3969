import type { ReceivedRequest } from "./requests.ts";
import { refuse } from "./routing.ts";
import type { SampleServer } from "./SampleServer.ts";

type Settings = Readonly<Record<string, unknown>>;

/**
 * The methods of `SampleServer` for tests that reach it only over HTTP, such as
 * `POST /server/__test/fail` with the body `{ "match": "dashboard/open", "status": 500 }`.
 */
const commands: Readonly<Record<string, (server: SampleServer, settings: Settings) => unknown>> = {
  "GET requests": (server) => server.requests,
  "GET refusals": (server) => server.refusals,
  "GET widgetAlerts": (server) => server.widgetAlerts,
  "POST runAlertJobs": (server) => server.runAlertJobs(),
  "POST deleteAlertJob": (server, { jobName }) => server.deleteAlertJob(String(jobName)),
  "DELETE requests": (server) => server.forgetRequests(),
  "POST expireSessions": (server) => server.expireSessions(),
  "POST restart": (server) => server.restart(),
  "POST startDay": (server, { today }) => server.setToday(String(today)),
  "POST goDark": (server) => server.disconnect(),
  "POST goLight": (server) => server.reconnect(),
  "POST delay": (server, { match, ms }) => server.delay(String(match), Number(ms)),
  "POST fail": (server, { match, ...failure }) => server.fail(String(match), failure),
  "POST setFeatures": (server, features) => server.setFeatures(features),
  "POST changeDataSet": (server, { index, ...change }) =>
    server.changeDataSet(Number(index), change),
  "POST reset": (server) => server.reset(),
};

export function answerTestCommand(
  server: SampleServer,
  { method, json }: ReceivedRequest,
  name: string,
): Response {
  const command = commands[`${method} ${name}`];
  if (!command) return refuse(404, `There is no ${method} ${name}.`);
  const settings = json instanceof Object ? { ...json } : {};
  return Response.json(command(server, settings) ?? {});
}
