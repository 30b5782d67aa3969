import type { Session } from "./Session.ts";

/** Whether the user may change the shared dashboards and folders of a category. */
export function canModifyCategory({ response }: Session, categoryId: number | undefined): boolean {
  // Some servers send no categories (strict: `leaveOutCategories`), but check this permission themselves.
  if (!response?.categories) return true;
  return response.categories.some((each) => each.id === categoryId && each.hasModifyRights);
}
