import { createElement } from "react";
import { withoutNulls } from "../../shared/core/json.ts";

/**
 * Creates a view without the properties that are null. Pages pass null for properties that they don't have.
 */
export const createView = ((view: string, properties: object | null, ...children: never[]) =>
  createElement(view, properties && withoutNulls(properties), ...children)) as typeof createElement;
