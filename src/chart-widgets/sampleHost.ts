import { Features } from "../connection/Features.ts";
import { User } from "../connection/User.ts";
import { Events } from "../core/Events.ts";
import type { Texts } from "../text/texts.ts";
import { Messages } from "../ui/Messages.ts";
import type { WidgetEvents } from "../widgets/WidgetHost.ts";
import { WidgetParameters } from "../widgets/WidgetParameters.ts";
import type { ChartHost } from "./ChartContent.ts";
import { DateRanges } from "./DateRanges.ts";

/** A dashboard that shows charts and nothing else, for the gallery and for tests. */
export function sampleHost(texts: Texts, features: Record<string, unknown> = {}) {
  const flags = new Features();
  flags.setFeatureMap({ rangeSelectionAllowed: true, ...features }, undefined);
  return {
    texts,
    messages: new Messages(() => texts),
    features: flags,
    user: new User(),
    baseUrl: "",
    parameters: new WidgetParameters(),
    events: new Events<WidgetEvents>(),
    closed: new AbortController().signal,
    dateRanges: new DateRanges(),
    request: async () => undefined,
    merge: () => undefined,
  } satisfies ChartHost;
}
