import { toObject } from "../../shared/core/json.ts";
import { dashboardRecord, getSid } from "./widgetPage.ts";
import { addressOf } from "./widgetRequests.ts";

export function isConfirmingClose(): boolean {
  return globalThis.RuntimeConfig?.getInitData().getPath("userPreferences.confirmClose") === true;
}

/** Some collections are shown only to those who edit dashboards. */
export function isCategoryShown(categoryId: unknown): boolean {
  const preferences = toObject(dashboardRecord()?.get("preferences"));
  const isHiding =
    preferences.overrideCollectionCategoryVisibility ||
    globalThis.RuntimeConfig?.getInitData().get("hideCollectionCategoriesInViewer");
  const shown = toObject(preferences.collectionCategoryVisibility);
  return !isHiding || Boolean(shown[String(categoryId)]);
}

export function isAllowed(right: string): boolean {
  return Boolean(globalThis.SystemUtil?.isPermissionAllowed(right));
}

export function hasServerFeature(name: string): boolean {
  return Boolean(globalThis.RuntimeConfig?.getInitData().getPath(`serverFeatures.${name}`));
}

/** Where the server reports news of the open dashboard, if it does. */
export function streamAddress(): string | undefined {
  const sid = hasServerFeature("dataStreaming") && getSid();
  return sid ? addressOf("api", "dashboards", sid, "stream") : undefined;
}
