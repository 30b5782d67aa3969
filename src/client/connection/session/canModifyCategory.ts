import type { Session } from "./Session.ts";

/** Whether the user may change what all users see in a category. */
export function canModifyCategory({ response }: Session, categoryId: number | undefined): boolean {
  // Servers that send no categories (strict: `leaveOutCategories`) check this themselves.
  if (!response?.categories) return true;
  return response.categories.some((each) => each.id === categoryId && each.hasModifyRights);
}
