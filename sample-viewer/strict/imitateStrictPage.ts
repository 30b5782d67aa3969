import type { Viewer } from "../Viewer.ts";
import properties from "./optionalProperties.json" with { type: "json" };

/** The properties that each view can do without, by the name of the view. */
const optionalProperties: Readonly<Record<string, readonly string[]>> = properties;

/**
 * How late the strict page reacts. The sample server gets this time in a cookie, and delays its answers and
 * the code of the views by it.
 */
const DELAY_MS = 400;

/**
 * With the strict data set, the page imitates other pages: it passes to its views only the properties that
 * they need, and reacts later.
 */
export function imitateStrictPage(viewer: Viewer): void {
  const isStrict = viewer.session.get("isStrict") === true;
  // biome-ignore lint/suspicious/noDocumentCookie: the newer interface needs a secure connection.
  document.cookie = `orvane-late=${isStrict ? DELAY_MS : 0}; Path=/`;
  if (!isStrict) return;
  globalThis.EmbeddedViews = { ...EmbeddedViews, createView: addNulls(EmbeddedViews.createView) };
  viewer.hostApi.selectWidget = (id, onSelected) => {
    const { dashboard, quickActions } = viewer;
    // If the widget doesn't exist, the page does nothing, and `onSelected` is never called.
    if (id !== undefined && !dashboard?.findWidget(id)) return;
    const selectAndFocus = () => {
      viewer.selectWidget(id);
      const { selectedWidget } = viewer;
      if (!selectedWidget) return;
      dashboard?.scrollToWidget(selectedWidget);
      selectedWidget.focusTitle();
    };
    // Other pages may select the widget only after they have called `onSelected`.
    if (quickActions.isOpen) quickActions.setFocusAfterClose(selectAndFocus);
    else setTimeout(() => viewer.selectWidget(id), DELAY_MS);
    onSelected?.();
  };
}

type CreateView = typeof EmbeddedViews.createView;

/** Ids that the strict page always passes as text. */
const IDS = ["widgetId", "dashboardId", "dateSetupId", "cubeId", "keyId", "dimId"];

/** Passes null for all missing properties of a view, and for empty lists. */
function addNulls(createView: CreateView): CreateView {
  const { states, containers, dialogs } = EmbeddedViews;
  const views = Object.entries({ ...states, ...containers, ...dialogs });
  const create = (view: unknown, properties: object | null, ...children: unknown[]) => {
    const [name = ""] = views.find(([, known]) => known === view) ?? [];
    const nulls = (optionalProperties[name] ?? []).filter((property) =>
      isEmpty(properties, property),
    );
    const added = Object.fromEntries(nulls.map((property) => [property, null]));
    const ids = Object.entries(properties ?? {}).filter(([property]) => IDS.includes(property));
    const texts = Object.fromEntries(ids.map(([property, id]) => [property, id && String(id)]));
    const written = { ...properties, ...texts, ...added };
    return Reflect.apply(createView, undefined, [view, written, ...children]);
  };
  return create as CreateView;
}

function isEmpty(properties: object | null, property: string): boolean {
  const value: unknown = properties && Reflect.get(properties, property);
  return value === undefined || (Array.isArray(value) && value.length === 0);
}
