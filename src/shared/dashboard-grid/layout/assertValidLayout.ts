import type { GridItems } from "./layoutItems.ts";

const FIELD_TYPES = [
  ["x", "number"],
  ["y", "number"],
  ["w", "number"],
  ["h", "number"],
  ["i", "string"],
  ["static", "boolean"],
] as const;
const OPTIONAL_FIELDS = ["i", "static"];

/**
 * Throws an error that names the first invalid field of a layout. Otherwise, developers of pages without
 * TypeScript would only see that cells are missing.
 */
export function assertValidLayout(layout: GridItems, context = "Layout"): void {
  if (!Array.isArray(layout)) throw new Error(`${context} must be an array!`);
  for (const [index, item] of layout.entries()) {
    for (const [field, type] of FIELD_TYPES) {
      const value = item[field];
      if (value === undefined && OPTIONAL_FIELDS.includes(field)) continue;
      if (typeof value === type && !Number.isNaN(value)) continue;
      throw new Error(`DashboardGridLayout: ${context}[${index}].${field} must be a ${type}!`);
    }
  }
}
