import { createElement } from "react";
import { withoutNulls } from "../../shared/core/json.ts";

/** One of the views with its properties, of which pages write null for those that they lack. */
export const createView = ((view: string, properties: object | null, ...children: never[]) =>
  createElement(view, properties && withoutNulls(properties), ...children)) as typeof createElement;
