import { toObject } from "../../shared/core/json.ts";

export function isConfirmingClose(): boolean {
  return globalThis.RuntimeConfig?.getInitData().getPath("userPreferences.confirmClose") === true;
}

/** Some collections are shown only to those who edit dashboards. */
export function isCategoryShown(categoryId: unknown): boolean {
  const preferences = toObject(globalThis.References?.getDashboardRecord().get("preferences"));
  const isHiding =
    preferences.overrideCollectionCategoryVisibility ||
    globalThis.RuntimeConfig?.getInitData().get("hideCollectionCategoriesInViewer");
  const shown = toObject(preferences.collectionCategoryVisibility);
  return !isHiding || Boolean(shown[String(categoryId)]);
}

/** Where the server reports news of the open dashboard, if it does. */
export function streamAddress(): string | undefined {
  const config = globalThis.RuntimeConfig;
  if (!config?.getInitData().getPath("serverFeatures.dataStreaming")) return undefined;
  const sid = config.getSID();
  return sid && config.getAPIUrl(`api/dashboards/${encodeURIComponent(sid)}/stream`);
}
