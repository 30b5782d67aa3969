import { toObject } from "../../shared/core/json.ts";
import { type HostRecord, isSameId } from "./HostApi.ts";
import { addressOf, type RequestFailure } from "./request.ts";

/* Information from the host page about itself, its dashboard and its user. */

/** Returns the handle of the open dashboard. */
export function getSid(): string | undefined {
  const { RuntimeConfig, WebViewer } = globalThis;
  return RuntimeConfig?.getSID?.() ?? WebViewer?.config?.Runtime?.getSID?.();
}

/**
 * Returns a function that checks whether this dashboard is still open. Widgets of other dashboards can have
 * the same ids, so check this before you apply a late answer.
 */
export function dashboardOpenCheck(sid = getSid()): () => boolean {
  // A page that provides no handles has only one dashboard.
  const watched = getSid() === undefined ? undefined : sid;
  return () => isSameId(getSid(), watched);
}

/**
 * Wraps a callback that may run late. The callback does nothing if another dashboard has been opened by then.
 */
export function onlyWhileDashboardOpen<Given extends readonly unknown[]>(
  act: (...given: Given) => void,
): (...given: Given) => void {
  const isOpen = dashboardOpenCheck();
  return (...given) => {
    if (isOpen()) act(...given);
  };
}

/**
 * Returns the answer to a request about the dashboard with this handle. If the user has opened another
 * dashboard since, the answer is undefined. A failure is then marked as outdated, and not shown to the user.
 */
export async function answerIfDashboardOpen<Answer>(
  asked: Promise<Answer>,
  sid: string | undefined,
): Promise<Answer | undefined> {
  const isOpen = dashboardOpenCheck(sid);
  try {
    const answer = await asked;
    return isOpen() ? answer : undefined;
  } catch (failure) {
    if (isOpen()) throw failure;
    const outdated: RequestFailure = { ...Object(failure), isOutdated: true };
    throw outdated;
  }
}

/**
 * Calls `onTurned` when the page is hidden or shown again, and `onClosed` when it is closed. Use both to save
 * data: the user may never return to a hidden page, and closing the page aborts its requests.
 */
export function watchPageVisibility({
  onTurned,
  onClosed,
}: Record<"onTurned" | "onClosed", () => void>) {
  globalThis.document?.addEventListener("visibilitychange", onTurned);
  globalThis.addEventListener?.("pagehide", onClosed);
}

/** Reads a value from the page's initial data, by a path such as `serverFeatures.dataStreaming`. */
function readInitData(path: string): unknown {
  const data = globalThis.RuntimeConfig?.getInitData?.();
  return data?.getPath ? data.getPath(path) : data?.get?.(path);
}

/** Whether the user is viewing the dashboard, and not editing it. */
export function isViewMode(): boolean {
  return dashboardRecord()?.get("currentMode") === "view";
}

export function dashboardRecord(): HostRecord | undefined {
  return globalThis.References?.getDashboardRecord?.();
}

/** Returns the panel that contains the whole dashboard. It also knows the current mode. */
export function mainPanel() {
  return globalThis.References?.getMainPanel?.();
}

type Mode = "isEditing" | "isBuilder" | "isAdvancedViewer" | "previewMobileLayout";

export function isInMode(flag: Mode): boolean {
  return mainPanel()?.getViewModel?.().get(flag) === true;
}

export function mustConfirmClose(): boolean {
  return readInitData("userPreferences.confirmClose") === true;
}

/** Whether a category of collections is visible. Some are only visible to users who edit dashboards. */
export function isCategoryShown(categoryId: unknown): boolean {
  const preferences = toObject(dashboardRecord()?.get("preferences"));
  const isHiding =
    preferences.overrideCollectionCategoryVisibility ||
    readInitData("hideCollectionCategoriesInViewer");
  const shown = toObject(preferences.collectionCategoryVisibility);
  return !isHiding || Boolean(shown[String(categoryId)]);
}

export function hasPermission(right: string): boolean {
  return Boolean(globalThis.SystemUtil?.isPermissionAllowed?.(right));
}

export function hasServerFeature(name: string): boolean {
  return Boolean(readInitData(`serverFeatures.${name}`));
}

/** Returns the address of the event stream for the open dashboard, if the server has one. */
export function streamAddress(): string | undefined {
  const sid = hasServerFeature("dataStreaming") && getSid();
  return sid ? addressOf("api", "dashboards", sid, "stream") : undefined;
}
