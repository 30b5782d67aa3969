import { readList, readObject, readText } from "../../shared/core/readers.ts";
import { type FeatureFlags, readFlags } from "./Features.ts";

/** How a data set wants to be used: all of it optional. */
export interface StyleSettings {
  readonly preventRootedDevices?: boolean;
  readonly cssPath?: string;
  readonly loginFederationSupport?: string;
  readonly biometricLogin?: string;
  readonly logging?: "allowed" | "disallowed";
  readonly features?: FeatureFlags;
  readonly chart?: { readonly seriesColors?: readonly string[] };
}

const readSettings = readObject<StyleSettings>({
  // A rule that protects the company holds in whatever way it says yes.
  preventRootedDevices: (given) => (given === undefined ? undefined : Boolean(given)),
  cssPath: readText,
  loginFederationSupport: readText,
  biometricLogin: readText,
  logging: (given) => (given === "allowed" || given === "disallowed" ? given : undefined),
  features: readFlags,
  chart: readObject({ seriesColors: readList(readText) }),
});

export function readStyleSettings(given: unknown): StyleSettings {
  return readSettings(given) ?? {};
}
