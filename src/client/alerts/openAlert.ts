import {
  type Reader,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import type { App } from "../app/App.ts";
import type { Answer } from "../connection/Connection.ts";
import { type AlertNotification, readPartialNotification } from "./notifications.ts";

export interface AlertRun {
  readonly jobRunHistoryId?: string | undefined;
  readonly resultGroupId?: string | undefined;
}

/** One run of an alert, with the notification that the user got. */
interface JobHistory {
  readonly jobName?: string;
  readonly auxiliaryJobHistoryDetail?: {
    /** A link to the dashboard that contains the alert's widget. */
    readonly dashboardUrl?: string;
    readonly widgetAlertJobDetail?: WidgetAlertJobDetail;
  };
  readonly auxiliaryNotificationHistoryDetail?: Partial<AlertNotification>;
}

interface WidgetAlertJobDetail {
  readonly widgetId?: number;
  /** The condition of the alert. The server can describe it in words. */
  readonly criteriaFormula?: unknown;
}

const readJobHistory: Reader<JobHistory> = readObject<JobHistory>({
  jobName: readTextOrNumber,
  auxiliaryJobHistoryDetail: readObject({
    dashboardUrl: readText,
    widgetAlertJobDetail: readObject<WidgetAlertJobDetail>({
      widgetId: readNumber,
      criteriaFormula: (data) => data ?? undefined,
    }),
  }),
  auxiliaryNotificationHistoryDetail: readPartialNotification,
});

/** Opens the dashboard of an alert, with the alert's widget enlarged to the whole page. */
export async function openAlert(app: App, run: AlertRun): Promise<void> {
  const { alerts, messages, routes, texts } = app;
  const isNamedByAddress = routes.isLoading;
  const answer = await requestJobHistory(app, run);
  // Without a message, the user has cancelled or the session is lost. In a new session, the alert opens
  // again, because the address still contains it.
  if (!answer.ok && answer.message === "") return;
  // Going back must lead to the list of notifications, and not open the alert again.
  if (isNamedByAddress) routes.redirect("alerts");
  const history = answer.ok ? readJobHistory(answer.data) : undefined;
  if (!history) {
    void messages.alert("", texts.ERROR_OPENING_NOTIFICATION);
    return;
  }
  const { id, ...notification } = history.auxiliaryNotificationHistoryDetail ?? {};
  // Don't wait for this yet: if the dashboard is at another server, the user is asked first.
  const opening = openDashboard(app, history);
  if (id) void alerts.history.markAsRead({ id, ...notification }, opening);
  await opening;
}

async function requestJobHistory(
  { connection, pages, user }: App,
  { jobRunHistoryId, resultGroupId }: AlertRun,
): Promise<Answer<unknown>> {
  if (!jobRunHistoryId) return { ok: true, data: null };
  const names = [jobRunHistoryId, user.userName, ...(resultGroupId ? [resultGroupId] : [])];
  const path = `api/jobs/history/${names.map(encodeURIComponent).join("/")}/`;
  return connection.requestService(path, pages.createPageRequestOptions());
}

async function openDashboard(app: App, history: JobHistory): Promise<void> {
  const { dashboardUrl, widgetAlertJobDetail } = history.auxiliaryJobHistoryDetail ?? {};
  if (!dashboardUrl) return;
  const { subjectText, message } = history.auxiliaryNotificationHistoryDetail ?? {};
  const { widgetId, criteriaFormula } = widgetAlertJobDetail ?? {};
  const { jobName } = history;
  await app.links.openUrl(dashboardUrl, {
    allowsWebSchemes: true,
    // An alert is already limited to certain locations. It must not change the location that the user has
    // selected for all dashboards.
    selectsLocation: false,
    dashboardOptions: {
      ...(widgetId !== undefined && { showWidget: widgetId }),
      isWidgetMaximized: true,
      widgetAlert: { jobName, criteriaFormula, id: widgetId, subject: subjectText, message },
    },
  });
}
