import createCache from "@emotion/cache";
import { CacheProvider } from "@emotion/react";
import type { ReactNode } from "react";
import { VIEW_SPECIFICITY } from "../../styles/specificity.ts";

type StylisPlugin = NonNullable<Parameters<typeof createCache>[0]["stylisPlugins"]>[number];

/**
 * Gives the styles of `react-select` the same specificity as all others of the views. The build can't do
 * that, because these styles are created at runtime.
 */
const raiseSpecificity: StylisPlugin = (rule) => {
  if (rule.type !== "rule" || !Array.isArray(rule.props)) return;
  // Only change selectors that start with a class, because the steps of animations are rules, too. Change
  // them directly after the class, because `::after` must be the last part of a selector.
  rule.props = rule.props.map((part) => part.replace(/^\.[\w-]+/, `$&${VIEW_SPECIFICITY}`));
};

const cache = createCache({ key: "embedded", stylisPlugins: [raiseSpecificity] });

/** Must be around all controls of `react-select`. */
export function ReactSelectStyles({ children }: { children: ReactNode }) {
  return <CacheProvider value={cache}>{children}</CacheProvider>;
}
