import { isObject, type JsonObject, toObject } from "../../../shared/core/json.ts";
import { readBoolean, readDateTime, readList, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { Features } from "../../connection/Features.ts";
import type { ColorPalette } from "../../connection/session/LoginResponse.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { NEW_DASHBOARD_ID } from "../../dashboard/DashboardReference.ts";
import type {
  DashboardResponse,
  WidgetAnswer,
  WidgetState,
} from "../../dashboard/DashboardResponse.ts";
import { withoutSavedSteps } from "../../dashboard/DashboardState.ts";
import type { InitialDashboardState } from "../../dashboard/InitialDashboardState.ts";
import { NEW_DASHBOARD_TRAIL, type Trail, trailSinceSaved } from "../../dashboard/trail.ts";
import { jsonSelectionsToFields, selectionsToJson } from "../../filters/selections.ts";
import { withoutFigures } from "../../widgets/classifyAnswer.ts";
import type { CompleteFilter } from "../../widgets/Filter.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { readWidgetParameters, type WidgetParameter } from "../../widgets/WidgetParameters.ts";

/**
 * A dashboard as it is stored on the device, with its figures, the user's changes, and everything that an
 * open dashboard otherwise reads from the session.
 */
export type DashboardCopy = JsonObject & DashboardResponse;

/**
 * Returns the copy of a dashboard that will be stored on the device. The caller must already have applied
 * `answer` to `dashboard`.
 */
export function buildCopy(
  app: App,
  dashboard: Dashboard,
  answer: DashboardResponse,
  filters: readonly CompleteFilter[],
): DashboardCopy {
  const { description, features, parameters, saved } = dashboard;
  const trail = trailSinceSaved(dashboard);
  const steps = withoutSavedSteps(saved, parameters.toList());
  const { dashboardInfo, filterList, preferences } = answer;
  return {
    ...description,
    sid: dashboard.sid ?? null,
    widgets: dashboard.widgets.map((widget) => {
      const described = toStoredWidget(widget);
      return dashboard.isOutdated(widget) ? withoutFigures(described) : described;
    }),
    dashboardInfo,
    ...(filterList && { filterList }),
    preferences: { ...description.preferences, ...preferences },
    widgetStates: dashboard.widgetStates,
    appliedParameters: {
      filterSelections: selectionsToJson(filters, features),
      widgets: Object.fromEntries(steps.map((each) => [each.id, each])),
    },
    locationSelections: app.locations.appliedLocations,
    ...(trail.length > 0 && { trail }),
    savedFrom: app.entrance.server.dataSetKey,
    savedIn: app.user.dataSetName,
    ...collectSessionFields(app),
  };
}

/**
 * Returns a widget as it is stored on the device. Its chart and grid never count as outdated, because both
 * have just loaded, and can't be loaded again offline.
 */
export function toStoredWidget(widget: Widget): WidgetAnswer {
  return { ...widget.getSavedFields(), id: widget.id, chartDirty: false, gridDirty: false };
}

/**
 * Returns the current time, and the fields of the session that a stored dashboard needs to look the same
 * offline.
 */
export function collectSessionFields({ entrance, features, session }: App): JsonObject {
  return {
    savedAt: new Date().toISOString(),
    savedFor: entrance.user.userName,
    chartColorPalettes: session.response?.chartColorPalettes ?? [],
    seriesColors: entrance.server.settings?.chart?.seriesColors,
    features: features.flags,
    apiVersion: features.apiVersion,
    supportsRowExpansion: features.hasFeature("gridExpansion"),
  };
}

/**
 * Returns the data set and the server from which a dashboard was saved, if they differ from those of the
 * current session. A test server often has dashboards with the same ids, but other figures.
 */
export function describeForeignOrigin(
  { entrance, user }: App,
  copy: DashboardCopy,
): string | undefined {
  const { dataSets, dataSetKey } = entrance.server;
  const [index, address = ""] = (readText(copy.savedFrom) ?? dataSetKey).split(" ");
  const [ownIndex, ownAddress = ""] = dataSetKey.split(" ");
  const dataSet = readText(copy.savedIn) ?? "";
  // Since the dashboard was saved, the server may have switched to HTTPS. It may also have got more data
  // sets, which changes their numbers.
  const isSameServer = address.replace("http:", "https:") === ownAddress.replace("http:", "https:");
  const isSameDataSet = dataSets.includes(dataSet)
    ? dataSet === user.dataSetName
    : index === ownIndex;
  if (isSameServer && isSameDataSet) return undefined;
  return dataSet ? `${dataSet}, ${address}` : address;
}

/** Returns the state in which a stored dashboard opens, so that it looks as it did when the user saved it. */
export function initialStateOf(copy: DashboardCopy, app: App): InitialDashboardState {
  const features = new Features();
  const flags = isObject(copy.features) ? copy.features : app.features.flags;
  const gridExpansion = readBoolean(copy.supportsRowExpansion);
  // Dashboards that an older version of the client has synced contain only this one of the server's features.
  features.flags = gridExpansion === undefined ? flags : { ...flags, gridExpansion };
  features.apiVersion = readText(copy.apiVersion) ?? app.features.apiVersion;
  const widgetStates = widgetStatesOf(copy);
  const palettes = Array.isArray(copy.chartColorPalettes) ? copy.chartColorPalettes : [];
  return {
    identifyingFields: {},
    parameters: widgetParametersOf(copy),
    filterFields: jsonSelectionsToFields(filterSelectionsOf(copy), features),
    widgetStates,
    offlineSession: {
      features,
      colorPalettes: palettes as readonly ColorPalette[],
      seriesColors: readList(readText)(copy.seriesColors),
      customViewScripts: readList(readText)(copy.customViewScripts),
      savedAt: readDateTime(copy.savedAt),
      userName: readText(copy.savedFor),
      otherSource: describeForeignOrigin(app, copy),
    },
  };
}

export function widgetStatesOf({
  widgetStates,
}: DashboardCopy): readonly WidgetState[] | undefined {
  return Array.isArray(widgetStates)
    ? (widgetStates.filter(isObject) as unknown as readonly WidgetState[])
    : undefined;
}

export function widgetParametersOf({
  appliedParameters,
}: DashboardCopy): readonly WidgetParameter[] {
  return readWidgetParameters(toObject(appliedParameters).widgets);
}

/**
 * Returns the requests that create the dashboard at the server, or an empty list if the server can open it by
 * its id. Older versions of the client didn't store these requests.
 */
export function trailOf({ id, trail }: DashboardCopy): Trail {
  if (Array.isArray(trail)) return trail;
  return id === NEW_DASHBOARD_ID ? NEW_DASHBOARD_TRAIL : [];
}

export function filterSelectionsOf({ appliedParameters }: DashboardCopy): object {
  return toObject(toObject(appliedParameters).filterSelections);
}
