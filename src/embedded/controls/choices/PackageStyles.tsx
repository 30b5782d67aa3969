import createCache from "@emotion/cache";
import { CacheProvider } from "@emotion/react";
import type { ReactNode } from "react";
import { WEIGHT } from "../../styles/weight.ts";

type StylisPlugin = NonNullable<Parameters<typeof createCache>[0]["stylisPlugins"]>[number];

/** The package makes its styles while it runs, so they pass by what the build does with all others. */
const outweighPage: StylisPlugin = (rule) => {
  if (rule.type !== "rule" || !Array.isArray(rule.props)) return;
  // Steps of animations are rules, too. Nothing may follow `::after`.
  rule.props = rule.props.map((part) => part.replace(/^\.[\w-]+/, `$&${WEIGHT}`));
};

const cache = createCache({ key: "embedded", stylisPlugins: [outweighPage] });

/** Around controls of `react-select`. */
export function PackageStyles({ children }: { children: ReactNode }) {
  return <CacheProvider value={cache}>{children}</CacheProvider>;
}
