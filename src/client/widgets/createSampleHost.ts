import { EventEmitter } from "../../shared/core/EventEmitter.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { Messages } from "../../shared/ui/Messages.ts";
import { Features } from "../connection/Features.ts";
import { User } from "../connection/User.ts";
import { ContentStates } from "./ContentStates.ts";
import { DateRanges } from "./DateRanges.ts";
import { hasCompleteSelection } from "./Filter.ts";
import type { WidgetEvents, WidgetHost } from "./WidgetHost.ts";
import { WidgetParameters } from "./WidgetParameters.ts";

/** Returns a dashboard without widgets and without a server, for galleries and tests. */
export function createSampleHost(
  texts: Texts,
  flags: Record<string, unknown> = {},
  more: Partial<WidgetHost> = {},
): WidgetHost {
  const features = new Features();
  features.setFlags({ rangeSelectionAllowed: true, ...flags }, undefined);
  const host: WidgetHost = {
    texts,
    locale: "en",
    messages: new Messages(() => texts),
    features,
    user: new User(),
    baseUrl: "",
    colorPalettes: [],
    seriesColors: undefined,
    customViewScripts: [],
    dateRanges: new DateRanges(),
    parameters: new WidgetParameters(),
    widgets: [],
    filters: [],
    preferences: {},
    isOffline: false,
    get isReadOnly() {
      return this.isOffline;
    },
    disabledActions: {},
    events: new EventEmitter<WidgetEvents>(),
    closed: new AbortController().signal,
    contentOf: (widget, kind) => contents.getOrCreate(widget, kind),
    update: async () => false,
    loadCompleteFilters: async (filters) => filters.filter(hasCompleteSelection),
    openDashboard: () => undefined,
    openExternalPage: () => undefined,
    saveToHistory: () => undefined,
    ...more,
  };
  const contents = new ContentStates(host);
  return host;
}
