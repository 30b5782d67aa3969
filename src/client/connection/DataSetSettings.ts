import { readList, readObject, readText } from "../../shared/core/readers.ts";
import { type FeatureFlags, readFeatureFlags } from "./Features.ts";

export interface DataSetSettings {
  readonly preventRootedDevices?: boolean;
  readonly cssPath?: string;
  readonly loginFederationSupport?: string;
  readonly biometricLogin?: string;
  readonly logging?: "allowed" | "disallowed";
  readonly features?: FeatureFlags;
  readonly chart?: { readonly seriesColors?: readonly string[] };
}

const readSettings = readObject<DataSetSettings>({
  // This rule protects the company's data, so any truthy value turns it on.
  preventRootedDevices: (given) => (given === undefined ? undefined : Boolean(given)),
  cssPath: readText,
  loginFederationSupport: readText,
  biometricLogin: readText,
  logging: (given) => (given === "allowed" || given === "disallowed" ? given : undefined),
  features: readFeatureFlags,
  chart: readObject({ seriesColors: readList(readText) }),
});

export function readDataSetSettings(given: unknown): DataSetSettings {
  return readSettings(given) ?? {};
}
