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
  preventRootedDevices: (value) => (value === undefined ? undefined : Boolean(value)),
  cssPath: readText,
  loginFederationSupport: readText,
  biometricLogin: readText,
  logging: (setting) => (setting === "allowed" || setting === "disallowed" ? setting : undefined),
  features: readFeatureFlags,
  chart: readObject({ seriesColors: readList(readText) }),
});

export function readDataSetSettings(data: unknown): DataSetSettings {
  return readSettings(data) ?? {};
}
