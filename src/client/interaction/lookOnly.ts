import { Events } from "../../shared/core/Events.ts";
import { Features } from "../connection/Features.ts";
import { ContentStates } from "../widgets/ContentStates.ts";
import type { WidgetEvents, WidgetHost } from "../widgets/WidgetHost.ts";
import { WidgetParameters } from "../widgets/WidgetParameters.ts";

/** These say how the server writes its figures, and not what can be done with them. */
const FORMS = ["rowTotalsSeparate", "alwaysShowGridTotalsAndAverages"];

/**
 * Shows widgets on a page beside their dashboard, in its colours. They have a size and a legend of
 * their own there, and taps and drags on them mean nothing.
 */
export function lookOnly(
  host: WidgetHost,
  update: WidgetHost["update"] = async () => false,
): WidgetHost {
  const features = new Features();
  const forms = FORMS.map((name) => [name, host.features.hasFeature(name)]);
  features.setFeatureMap(Object.fromEntries(forms), undefined);
  const { baseUrl, closed, colorPalettes, dateRanges, messages, preferences } = host;
  const { customViewScripts, isOffline, isReadOnly, openDashboard, openPage } = host;
  const { locale, seriesColors, texts, user } = host;
  const own: WidgetHost = {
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
    openPage,
    seriesColors,
    texts,
    user,
    features,
    parameters: new WidgetParameters(),
    widgets: [],
    filters: [],
    disabled: {},
    events: new Events<WidgetEvents>(),
    contentOf: (widget, kind) => contents.of(widget, kind),
    update,
    findWhole: async () => undefined,
    remember: () => undefined,
  };
  const contents = new ContentStates(own);
  return own;
}
