import { toObject } from "../../shared/core/json.ts";
import { type HostRecord, isSameId } from "./HostApi.ts";
import { addressOf, type RequestFailure } from "./request.ts";

/*
 * What the page says about itself, its dashboard and its user.
 */

/** The handle of the open dashboard. */
export function getSid(): string | undefined {
  const { RuntimeConfig, WebViewer } = globalThis;
  return RuntimeConfig?.getSID?.() ?? WebViewer?.config?.Runtime?.getSID?.();
}

/** Tells whether a dashboard is still open. Widgets of others have the same ids. */
export function watchDashboard(sid = getSid()): () => boolean {
  // Where the page names none, there is only one.
  const watched = getSid() === undefined ? undefined : sid;
  return () => isSameId(getSid(), watched);
}

/** For what ends later than it begins: nothing comes of it once another dashboard has been opened. */
export function inThisDashboard<Given extends readonly unknown[]>(
  act: (...given: Given) => void,
): (...given: Given) => void {
  const isOpen = watchDashboard();
  return (...given) => {
    if (isOpen()) act(...given);
  };
}

/**
 * The answer to a request about a dashboard: the one where its user has begun with it. Whoever has
 * opened another one since has no use for it, and is told of no failure.
 */
export async function forOpenDashboard<Answer>(
  asked: Promise<Answer>,
  sid: string | undefined,
): Promise<Answer | undefined> {
  const isOpen = watchDashboard(sid);
  try {
    const answer = await asked;
    return isOpen() ? answer : undefined;
  } catch (failure) {
    if (isOpen()) throw failure;
    const outdated: RequestFailure = { ...Object(failure), isOutdated: true };
    throw outdated;
  }
}

/** Whoever turns to another window may not come back to the page, and closing it ends all that waits there. */
export function watchLeaving({ onTurned, onClosed }: Record<"onTurned" | "onClosed", () => void>) {
  globalThis.document?.addEventListener("visibilitychange", onTurned);
  globalThis.addEventListener?.("pagehide", onClosed);
}

/** What the page was told at its start, by a path such as `serverFeatures.dataStreaming`. */
function readInitData(path: string): unknown {
  const data = globalThis.RuntimeConfig?.getInitData?.();
  return data?.getPath ? data.getPath(path) : data?.get?.(path);
}

/** The dashboard is only looked at, and not edited. */
export function isViewing(): boolean {
  return dashboardRecord()?.get("currentMode") === "view";
}

/** The record of the open dashboard. */
export function dashboardRecord(): HostRecord | undefined {
  return globalThis.References?.getDashboardRecord?.();
}

/** The dashboard's own panel, and what it says of itself and its user. */
export function mainPanel() {
  return globalThis.References?.getMainPanel?.();
}

type Mode = "isEditing" | "isBuilder" | "isAdvancedViewer" | "previewMobileLayout";

export function isInMode(flag: Mode): boolean {
  return mainPanel()?.getViewModel?.().get(flag) === true;
}

export function isConfirmingClose(): boolean {
  return readInitData("userPreferences.confirmClose") === true;
}

/** Some collections are shown only to those who edit dashboards. */
export function isCategoryShown(categoryId: unknown): boolean {
  const preferences = toObject(dashboardRecord()?.get("preferences"));
  const isHiding =
    preferences.overrideCollectionCategoryVisibility ||
    readInitData("hideCollectionCategoriesInViewer");
  const shown = toObject(preferences.collectionCategoryVisibility);
  return !isHiding || Boolean(shown[String(categoryId)]);
}

export function isAllowed(right: string): boolean {
  return Boolean(globalThis.SystemUtil?.isPermissionAllowed?.(right));
}

export function hasServerFeature(name: string): boolean {
  return Boolean(readInitData(`serverFeatures.${name}`));
}

/** Where the server reports news of the open dashboard, if it does. */
export function streamAddress(): string | undefined {
  const sid = hasServerFeature("dataStreaming") && getSid();
  return sid ? addressOf("api", "dashboards", sid, "stream") : undefined;
}
