import type { Viewer } from "../Viewer.ts";
import properties from "./optionalProperties.json" with { type: "json" };

/** By the names of views, what they can do without. */
const optional: Readonly<Record<string, readonly string[]>> = properties;

/** The sample server holds back the code of views, and its answers, for as long as this cookie says. */
const LATE_MS = 400;

/** Has the page treat its views as others may, where the data set is the strict one. */
export function actStrictly(viewer: Viewer): void {
  const isStrict = viewer.session.get("isStrict") === true;
  // biome-ignore lint/suspicious/noDocumentCookie: the newer interface needs a secure connection.
  document.cookie = `orvane-late=${isStrict ? LATE_MS : 0}; Path=/`;
  if (!isStrict) return;
  globalThis.EmbeddedViews = { ...EmbeddedViews, createView: addNulls(EmbeddedViews.createView) };
  viewer.hostApi.selectWidget = (id, onSelected) => {
    const { dashboard, quickActions } = viewer;
    // The page has nothing to do, and so never comes to an end with it.
    if (id !== undefined && !dashboard?.findWidget(id)) return;
    const follow = () => {
      viewer.choose(id);
      const { chosen } = viewer;
      if (!chosen) return;
      dashboard?.reveal(chosen);
      chosen.focusTitle();
    };
    // It follows in its own time.
    if (quickActions.isOpen) quickActions.leadTo(follow);
    else setTimeout(() => viewer.choose(id), LATE_MS);
    onSelected?.();
  };
}

type CreateView = typeof EmbeddedViews.createView;

/** The strict page writes these as texts, whatever the server does. */
const IDS = ["widgetId", "dashboardId", "dateSetupId", "cubeId", "keyId", "dimId"];

/** Writes null for all that a view isn't told, and for lists in which there is nothing. */
function addNulls(createView: CreateView): CreateView {
  const { states, containers, dialogs } = EmbeddedViews;
  const views = Object.entries({ ...states, ...containers, ...dialogs });
  const create = (view: unknown, given: object | null, ...children: unknown[]) => {
    const [name = ""] = views.find(([, known]) => known === view) ?? [];
    const nulls = (optional[name] ?? []).filter((property) => isEmpty(given, property));
    const added = Object.fromEntries(nulls.map((property) => [property, null]));
    const ids = Object.entries(given ?? {}).filter(([property]) => IDS.includes(property));
    const texts = Object.fromEntries(ids.map(([property, id]) => [property, id && String(id)]));
    const written = { ...given, ...texts, ...added };
    return Reflect.apply(createView, undefined, [view, written, ...children]);
  };
  return create as CreateView;
}

function isEmpty(given: object | null, property: string): boolean {
  const value: unknown = given && Reflect.get(given, property);
  return value === undefined || (Array.isArray(value) && value.length === 0);
}
