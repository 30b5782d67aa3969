import type { App } from "../../app/App.ts";

interface Place {
  readonly type: string;
  readonly categoryId: number | undefined;
}

/** Whether the user may change what lies in a place of the catalogue. */
export function mayChange({ type, categoryId }: Place, { features, session }: App): boolean {
  if (type !== "published" && type !== "unpublished") return true;
  if (!features.hasRight("hasPermissionForGlobalData")) return false;
  const categories = session.response?.categories;
  // Servers that do not speak of categories decide by themselves.
  if (!categories) return true;
  return categories.find(({ id }) => id === categoryId)?.hasModifyRights === true;
}
