import type { App } from "../../app/App.ts";
import { canModifyCategory } from "../../connection/session/canModifyCategory.ts";

interface DashboardCategory {
  readonly type: string;
  readonly categoryId: number | undefined;
}

/**
 * Whether the user may change folders and dashboards with this type and category. Private ones can
 * always be changed.
 */
export function canEditEntries(
  { type, categoryId }: DashboardCategory,
  { features, session }: App,
): boolean {
  if (type !== "published" && type !== "unpublished") return true;
  return features.hasRight("hasPermissionForGlobalData") && canModifyCategory(session, categoryId);
}
