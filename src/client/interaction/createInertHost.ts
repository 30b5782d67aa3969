import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import { Features } from "../connection/Features.ts";
import { ContentStates } from "../widgets/ContentStates.ts";
import type { WidgetEvents, WidgetHost } from "../widgets/WidgetHost.ts";
import { WidgetParameters } from "../widgets/WidgetParameters.ts";

/** These features describe the format of the server's data. All other features would enable controls. */
const DATA_FORMAT_FEATURES = ["rowTotalsSeparate", "alwaysShowGridTotalsAndAverages"];

/**
 * Returns a host that draws widgets outside their dashboard. They have the same colours as there, but their
 * own size and legend. Taps and drags have no effect.
 */
export function createInertHost(
  host: WidgetHost,
  update: WidgetHost["update"] = async () => false,
): WidgetHost {
  const features = new Features();
  const formatFeatures = DATA_FORMAT_FEATURES.map((name) => [name, host.features.hasFeature(name)]);
  features.setFeatureMap(Object.fromEntries(formatFeatures), undefined);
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
    disabled: {},
    events: new EventEmitter<WidgetEvents>(),
    contentOf: (widget, kind) => contents.getOrCreate(widget, kind),
    update,
    loadCompleteFilters: async () => undefined,
    saveToHistory: () => undefined,
  };
  const contents = new ContentStates(inertHost);
  return inertHost;
}
