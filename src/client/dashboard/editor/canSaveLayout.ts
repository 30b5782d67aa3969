import type { App } from "../../app/App.ts";
import { canModifyCategory } from "../../connection/session/canModifyCategory.ts";
import { SlotLayout } from "../../layouts/slots/SlotLayout.ts";
import type { Dashboard } from "../Dashboard.ts";
import { NEW_DASHBOARD_ID } from "../DashboardReference.ts";

/**
 * Whether the user can change the layout of the dashboard. This client only edits fixed layouts, not free
 * grids.
 */
export function canSaveLayout({ session }: App, dashboard: Dashboard): boolean {
  const { description, features, isExplored, isOffline, layout } = dashboard;
  const { id, type = "", categoryId, isBuilder } = description;
  if (isExplored || isOffline || !(layout instanceof SlotLayout)) return false;
  if (!id || id === NEW_DASHBOARD_ID) return false;
  if (type.toLowerCase() === "private") return features.hasFeature("supportsPrivateDashboards");
  if (!session.response?.isAdmin || !isBuilder) return false;
  return canModifyCategory(session, categoryId);
}
