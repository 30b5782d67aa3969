import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import { Features } from "../connection/Features.ts";
import { ContentStates } from "../widgets/ContentStates.ts";
import type { WidgetEvents, WidgetHost } from "../widgets/WidgetHost.ts";
import { WidgetParameters } from "../widgets/WidgetParameters.ts";

/**
 * The only features that widgets need outside their dashboard. They describe the format of the server's data,
 * and all others would enable controls.
 */
const DATA_FORMAT_FEATURES = ["rowTotalsSeparate", "alwaysShowGridTotalsAndAverages"];

/**
 * Returns a host for widgets that are shown outside their dashboard, where taps and drags have no effect. The
 * widgets have the same colours as in the dashboard, but their own size and legend.
 */
export function createInertHost(
  host: WidgetHost,
  update: WidgetHost["update"] = async () => false,
): WidgetHost {
  const features = new Features();
  const formatFeatures = DATA_FORMAT_FEATURES.map((name) => [name, host.features.hasFeature(name)]);
  features.setFlags(Object.fromEntries(formatFeatures), undefined);
  const { baseUrl, closed, colorPalettes, dateRanges, messages, preferences } = host;
  const { customViewScripts, isOffline, isReadOnly, openDashboard, openExternalPage } = host;
  const { locale, seriesColors, texts, user } = host;
  const inertHost: WidgetHost = {
    baseUrl,
    closed,
    colorPalettes,
    dateRanges,
    messages,
    preferences,
    customViewScripts,
    isOffline,
    isReadOnly,
    locale,
    openDashboard,
    openExternalPage,
    seriesColors,
    texts,
    user,
    features,
    parameters: new WidgetParameters(),
    widgets: [],
    filters: [],
    disabledActions: {},
    events: new EventEmitter<WidgetEvents>(),
    contentOf: (widget, kind) => contents.getOrCreate(widget, kind),
    update,
    loadCompleteFilters: async () => undefined,
    saveToHistory: () => undefined,
  };
  const contents = new ContentStates(inertHost);
  return inertHost;
}
