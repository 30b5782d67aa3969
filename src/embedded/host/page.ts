import { toObject } from "../../shared/core/json.ts";
import { type HostRecord, isSameId } from "./HostApi.ts";
import { buildServerAddress, type RequestFailure } from "./request.ts";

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
export function makeDashboardOpenCheck(sid = getSid()): () => boolean {
  // Without handles, the page has only one dashboard, which is always open.
  const openSid = getSid() === undefined ? undefined : sid;
  return () => isSameId(getSid(), openSid);
}

/**
 * Wraps a callback that may run late. The callback does nothing if another dashboard has been opened by then.
 */
export function onlyWhileDashboardOpen<Args extends readonly unknown[]>(
  callback: (...args: Args) => void,
): (...args: Args) => void {
  const isOpen = makeDashboardOpenCheck();
  return (...args) => {
    if (isOpen()) callback(...args);
  };
}

/**
 * Returns the answer to a request about the dashboard with this handle. If the user has opened another
 * dashboard since, the answer is undefined. A failure is then marked as outdated, and not shown to the user.
 */
export async function answerIfDashboardOpen<Answer>(
  request: Promise<Answer>,
  sid: string | undefined,
): Promise<Answer | undefined> {
  const isOpen = makeDashboardOpenCheck(sid);
  try {
    const answer = await request;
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
  return getDashboardRecord()?.get("currentMode") === "view";
}

export function getDashboardRecord(): HostRecord | undefined {
  return globalThis.References?.getDashboardRecord?.();
}

/** Returns the panel that contains the whole dashboard. It also knows the current mode. */
export function getMainPanel() {
  return globalThis.References?.getMainPanel?.();
}

type Mode = "isEditing" | "isBuilder" | "isAdvancedViewer" | "previewMobileLayout";

export function isPageInMode(mode: Mode): boolean {
  return getMainPanel()?.getViewModel?.().get(mode) === true;
}

export function mustConfirmWidgetClose(): boolean {
  return readInitData("userPreferences.confirmClose") === true;
}

/** Whether a category of collections is visible. Some are only visible to users who edit dashboards. */
export function isCollectionCategoryShown(categoryId: unknown): boolean {
  const preferences = toObject(getDashboardRecord()?.get("preferences"));
  const isHiding =
    preferences.overrideCollectionCategoryVisibility ||
    readInitData("hideCollectionCategoriesInViewer");
  const shown = toObject(preferences.collectionCategoryVisibility);
  return !isHiding || Boolean(shown[String(categoryId)]);
}

export function hasPermission(permission: string): boolean {
  return Boolean(globalThis.SystemUtil?.isPermissionAllowed?.(permission));
}

export function hasServerFeature(name: string): boolean {
  return Boolean(readInitData(`serverFeatures.${name}`));
}

/** Returns the address of the event stream for the open dashboard, if the server has one. */
export function getEventStreamAddress(): string | undefined {
  const sid = hasServerFeature("dataStreaming") && getSid();
  return sid ? buildServerAddress("api", "dashboards", sid, "stream") : undefined;
}
