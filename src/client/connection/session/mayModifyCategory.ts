import type { Session } from "./Session.ts";

/** Whether the user may change what all see of a category. */
export function mayModifyCategory({ response }: Session, categoryId: number | undefined): boolean {
  // Servers that do not speak of categories (strict: `leaveOutCategories`) decide by themselves.
  if (!response?.categories) return true;
  return response.categories.some((each) => each.id === categoryId && each.hasModifyRights);
}
