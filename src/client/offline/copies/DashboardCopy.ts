import { isObject, type JsonObject, toObject } from "../../../shared/core/json.ts";
import { readFlag, readList, readMoment, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { Features } from "../../connection/Features.ts";
import type { ColorPalette } from "../../connection/session/LoginResponse.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type {
  DashboardResponse,
  WidgetAnswer,
  WidgetState,
} from "../../dashboard/DashboardResponse.ts";
import { withoutSaved } from "../../dashboard/DashboardState.ts";
import type { Opening } from "../../dashboard/Opening.ts";
import { NEW_DASHBOARD_ID } from "../../dashboard/references.ts";
import { TRAIL_TO_NEW, type Trail, trailSinceSaved } from "../../dashboard/trail.ts";
import { encodeSelections, writeSelections } from "../../filters/selections.ts";
import type { WholeFilter } from "../../widgets/Filter.ts";
import { withoutFigures } from "../../widgets/news.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { readParameters, type WidgetParameter } from "../../widgets/WidgetParameters.ts";

/**
 * A dashboard as it is kept on the device: the server's description with the figures of all its
 * widgets, what its user had done to it, and what a session would have told.
 */
export type DashboardCopy = JsonObject & DashboardResponse;

/** Describes the open dashboard, which has just taken over the server's answer. */
export function describeCopy(
  app: App,
  dashboard: Dashboard,
  answer: DashboardResponse,
  filters: readonly WholeFilter[],
): DashboardCopy {
  const { description, features, parameters, saved } = dashboard;
  const trail = trailSinceSaved(dashboard);
  const steps = withoutSaved(saved, parameters.toList());
  const { dashboardInfo, filterList, preferences } = answer;
  return {
    ...description,
    sid: dashboard.sid ?? null,
    widgets: dashboard.widgets.map((widget) => {
      const described = describeWidget(widget);
      return dashboard.isOutdated(widget) ? withoutFigures(described) : described;
    }),
    dashboardInfo,
    ...(filterList && { filterList }),
    preferences: { ...description.preferences, ...preferences },
    widgetStates: dashboard.widgetStates,
    appliedParameters: {
      filterSelections: writeSelections(filters, features),
      widgets: Object.fromEntries(steps.map((each) => [each.id, each])),
    },
    locationSelections: app.locations.applied,
    ...(trail.length > 0 && { trail }),
    savedFrom: app.entrance.server.key,
    savedIn: app.user.dataSetName,
    ...describeSession(app),
  };
}

/** Both forms of it have just been worked out, and no fresher one can be had offline. */
export function describeWidget(widget: Widget): WidgetAnswer {
  return { ...widget.toSaved(), id: widget.id, chartDirty: false, gridDirty: false };
}

/** What a copy needs of the present session to look the same without one, and when that was. */
export function describeSession({ entrance, features, session }: App): JsonObject {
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
 * Where a copy is from, if not from here. A test server often knows the same dashboards by the same ids, but
 * with other figures.
 */
export function findElsewhere({ entrance, user }: App, copy: DashboardCopy): string | undefined {
  const { dataSets, key } = entrance.server;
  const [index, address = ""] = (readText(copy.savedFrom) ?? key).split(" ");
  const [ownIndex, ownAddress = ""] = key.split(" ");
  const dataSet = readText(copy.savedIn) ?? "";
  // Since then, the server may have got a certificate, and other data sets before this one.
  const isSameServer = address.replace("http:", "https:") === ownAddress.replace("http:", "https:");
  const isSameDataSet = dataSets.includes(dataSet)
    ? dataSet === user.dataSetName
    : index === ownIndex;
  if (isSameServer && isSameDataSet) return undefined;
  return dataSet ? `${dataSet}, ${address}` : address;
}

/** How the dashboard was left when it was saved. */
export function openingOf(copy: DashboardCopy, app: App): Opening {
  const features = new Features();
  const flags = isObject(copy.features) ? copy.features : app.features.flags;
  const gridExpansion = readFlag(copy.supportsRowExpansion);
  // Copies that an earlier client has refreshed have this flag alone.
  features.flags = gridExpansion === undefined ? flags : { ...flags, gridExpansion };
  features.apiVersion = readText(copy.apiVersion) ?? app.features.apiVersion;
  const states = statesOf(copy);
  const palettes = Array.isArray(copy.chartColorPalettes) ? copy.chartColorPalettes : [];
  return {
    names: {},
    parameters: parametersOf(copy),
    selections: encodeSelections(selectionsOf(copy), features),
    states,
    copy: {
      features,
      colorPalettes: palettes as readonly ColorPalette[],
      seriesColors: readList(readText)(copy.seriesColors),
      customViewScripts: readList(readText)(copy.customViewScripts),
      savedAt: readMoment(copy.savedAt),
      savedFor: readText(copy.savedFor),
      elsewhere: findElsewhere(app, copy),
    },
  };
}

/** How its widgets looked. */
export function statesOf({ widgetStates }: DashboardCopy): readonly WidgetState[] | undefined {
  return Array.isArray(widgetStates)
    ? (widgetStates.filter(isObject) as unknown as readonly WidgetState[])
    : undefined;
}

export function parametersOf({ appliedParameters }: DashboardCopy): readonly WidgetParameter[] {
  return readParameters(toObject(appliedParameters).widgets);
}

/** What leads to it at the server, apart from its id. Earlier clients did not keep that. */
export function trailOf({ id, trail }: DashboardCopy): Trail {
  if (Array.isArray(trail)) return trail;
  return id === NEW_DASHBOARD_ID ? TRAIL_TO_NEW : [];
}

export function selectionsOf({ appliedParameters }: DashboardCopy): object {
  return toObject(toObject(appliedParameters).filterSelections);
}
