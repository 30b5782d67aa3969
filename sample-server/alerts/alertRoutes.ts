import { refuse, type SignedInCall, type SignedInRoutes } from "../routing.ts";
import { toFields, toList } from "../widgets/json.ts";
import type { SentAlert } from "./SentAlerts.ts";
import { ALERT_JOBS, findDashboardOfJob } from "./sampleAlerts.ts";

/** Lists the alerts that a user has received, marks them as read and unsubscribes from them. */
export const alertRoutes: SignedInRoutes = {
  "api/alerts/registration": registerDevice,
  "api/alerts/events": ({ session, signal, state }) =>
    state.alerts.openEventStream(session.user.name, signal),
  "api/notifications/searches/histories/*": (call) =>
    listRequestedAlerts(call).map((alert) => describeAlert(call, alert)),
  "api/notifications/markasread": (call) => markAsRead(call, true),
  "api/notifications/markasunread": (call) => markAsRead(call, false),
  "api/notifications/unsubscribe": unsubscribe,
  // Returns only the number of alerts, as text.
  "api/notifications/*": (call) => new Response(String(listRequestedAlerts(call).length)),
  "api/jobs/history/*": describeRun,
  "api/jobs/*": describeJob,
};

/** The server can't send push messages to browsers, so they get the address of an event stream. */
function registerDevice({ request, session }: SignedInCall): unknown {
  const { userName, platform, model, serial, token } = toFields(request.json);
  const isComplete = [platform, model, serial, token].every((each) => typeof each === "string");
  if (userName !== session.user.name || !isComplete) return refuse(400, "This is no device.");
  return { eventStream: "api/alerts/events" };
}

function listRequestedAlerts({ request, session, state }: SignedInCall): readonly SentAlert[] {
  const { pluginName, start, dataSetId, auxiliaryDataSearch } = toFields(request.json);
  if (pluginName !== "widgetAlert" || dataSetId !== session.dataSet.id) return [];
  const { isRead } = toFields(auxiliaryDataSearch);
  const since = Date.parse(String(start));
  return state.alerts
    .getAlerts(session.user.name)
    .filter(({ run }) => run.sentOn.getTime() >= since)
    .filter((alert) => isRead === undefined || alert.isRead === isRead);
}

function describeAlert({ session }: SignedInCall, { id, run, isRead }: SentAlert) {
  return {
    id,
    notificationDetailId: `${run.job.id}-${session.user.name}`,
    jobRunHistoryId: run.id,
    jobDetailId: run.job.id,
    subjectText: run.job.subject,
    message: run.message,
    sentOn: run.sentOn.toISOString(),
    isRead,
    userName: session.user.name,
    resultGroupId: null,
  };
}

/** Returns a result for each alert, because only some may be refused. */
function markAsRead(call: SignedInCall, isRead: boolean): unknown {
  const { request, session, state } = call;
  return toList(request.json).map((item) => {
    const { id } = toFields(item);
    const alert = state.alerts.findAlert(session.user.name, id);
    if (!alert) return { id, ErrorMessage: "This notification can't be changed." };
    alert.isRead = isRead;
    return describeAlert(call, alert);
  });
}

function unsubscribe({ request, session, state }: SignedInCall): unknown {
  const { name } = session.user;
  return toList(request.json).map((item) => {
    const { id } = toFields(item);
    const alert = state.alerts.findAlert(name, id);
    if (!alert) return { id, errorMessage: "There is nothing to unsubscribe from." };
    state.alerts.unsubscribe(name, alert);
    return { id };
  });
}

/** Describes what caused an alert, so that the client can open the dashboard that explains it. */
function describeRun(call: SignedInCall): unknown {
  const { baseUrl, request, session, state } = call;
  const runId = request.path.split("/")[3];
  const alert = state.alerts.getAlerts(session.user.name).find(({ run }) => run.id === runId);
  const job = alert?.run.job;
  const dashboard = job && findDashboardOfJob(state.catalogue.dashboards, job);
  if (!dashboard || state.alerts.isJobDeleted(job)) return refuse(404, "This alert is gone.");
  const query = new URLSearchParams({ id: dashboard.id, ds: session.dataSet.name });
  return {
    jobName: job.jobName,
    auxiliaryJobHistoryDetail: {
      dashboardUrl: `${baseUrl}/viewer.aspx?${query}`,
      // Real servers send this id as text.
      widgetAlertJobDetail: { widgetId: String(job.widgetId), criteriaFormula: job.criteria },
    },
    auxiliaryNotificationHistoryDetail: describeAlert(call, alert),
  };
}

function describeJob({ request, state }: SignedInCall): unknown {
  const id = Number(request.path.split("/")[2]);
  const job = ALERT_JOBS.find((each) => each.id === id);
  if (!job || state.alerts.isJobDeleted(job)) return refuse(404, "This alert is gone.");
  return {
    jobName: job.jobName,
    createdOn: "2026-03-02T08:30:00Z",
    createdByName: "Marta Lindqvist",
    modifiedOn: "2026-11-16T15:07:00Z",
    modifiedByName: "Tomas Hale",
  };
}
