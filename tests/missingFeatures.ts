import data, {
  type BrowserName,
  type CompatStatement,
  type Identifier,
} from "@mdn/browser-compat-data/forLegacyNode";
import { OLDEST_BROWSERS, type Product } from "../oldestBrowsers.ts";

/** Whether at least one of the oldest supported browsers lacks the feature. */
export function isMissing(feature: CompatStatement | undefined, product: Product): boolean {
  const { safari, ...others } = OLDEST_BROWSERS[product];
  return Object.entries({ safari, safari_ios: safari, ...others }).some(([name, version]) => {
    const versionRanges = [feature?.support[name as BrowserName] ?? []].flat();
    const isSupported = versionRanges.some(
      ({ version_added: since, flags }) =>
        since && !flags && Number.parseFloat(since.replace("≤", "")) <= version,
    );
    return feature && !isSupported;
  });
}

const OWNERS: Readonly<Record<string, Identifier>> = { ...data.api, ...data.javascript.builtins };

function listParts({ __compat: _, ...parts }: Identifier, product: Product): readonly string[] {
  return Object.keys(parts).filter((name) => isMissing(parts[name]?.__compat, product));
}

/**
 * Returns the features that the oldest supported browsers lack, such as `URLSearchParams.size`.
 * `Window.CloseWatcher` means that the whole interface is missing.
 */
export function listMissing(product: Product): readonly string[] {
  return Object.entries(OWNERS).flatMap(([owner, parts]) =>
    isMissing(parts.__compat, product)
      ? `Window.${owner}`
      : listParts(parts, product).map((part) => `${owner}.${part.replace("_static", "")}`),
  );
}

/**
 * Returns the options of a function that the oldest supported browsers ignore, such as `visibilityProperty`
 * for `Element.checkVisibility`.
 */
export function listMissingOptions(name: string, product: Product): readonly string[] {
  const [owner = "", part = ""] = name.split(".");
  return listParts(OWNERS[owner]?.[part] ?? {}, product).flatMap(
    (option) => /^options_(\w+)_parameter$/.exec(option)?.[1] ?? [],
  );
}
