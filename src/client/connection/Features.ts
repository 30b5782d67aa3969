import { isObject, withoutNulls } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Reader } from "../../shared/core/readers.ts";

export type FeatureFlags = { readonly [name: string]: unknown };

export const readFeatureFlags: Reader<FeatureFlags> = (data) =>
  isObject(data) ? withoutNulls(data) : undefined;

/** The features and permissions that the server reported at sign-in. */
export class Features {
  /** The flags in the settings of the data set. They override those that the server reports at sign-in. */
  overrides: FeatureFlags = {};
  apiVersion: string | undefined = undefined;
  flags: FeatureFlags = {};

  constructor() {
    observeFields(this);
  }

  setFlags(flags: FeatureFlags, apiVersion: string | undefined): void {
    this.apiVersion = apiVersion;
    this.flags = {
      emailScreenshots: true,
      saveScreenshots: true,
      supportsLocationBoundingBox: compareVersions(apiVersion, "7.00.00") >= 0,
      ...flags,
      canShareDashboardAsFile: compareVersions(apiVersion, "6.20.00") >= 0,
      ...this.overrides,
    };
  }

  /** Call when the user has signed out. */
  clear(): void {
    this.apiVersion = undefined;
    this.flags = {};
  }

  /** Only the value true counts, not "true" or 1. */
  hasFeature(name: string): boolean {
    return this.flags[name] === true;
  }

  /** Returns false only if the server denies the right. Rights that it doesn't mention are granted. */
  hasRight(name: string): boolean {
    const right = this.flags[name] ?? "";
    return right === "" || Boolean(right);
  }

  /** Whether the server's version is later than this one. False if they are equal. */
  isServerNewerThan(major: number, minor: number, revision: number): boolean {
    if (!this.apiVersion) return false;
    const requiredVersion = [major, minor, revision];
    const parts = this.apiVersion.split(".").map((part) => Number.parseInt(part, 10));
    const differing = requiredVersion.findIndex((part, index) => parts[index] !== part);
    return differing >= 0 && (parts[differing] ?? Number.NaN) > (requiredVersion[differing] ?? 0);
  }
}

/**
 * Returns 1, 0 or -1 if the first version is later, equal or earlier. "7.0" is earlier than "7.0.0". Returns
 * NaN for an invalid version.
 */
function compareVersions(first: string | undefined, second: string): number {
  const [one, other] = [first ?? "", second].map((version) => version.split("."));
  if (!one || !other || ![...one, ...other].every((part) => /^\d+$/.test(part))) return Number.NaN;
  for (const [index, part] of one.entries()) {
    const against = other[index];
    if (against === undefined) return 1;
    if (Number(part) !== Number(against)) return Number(part) > Number(against) ? 1 : -1;
  }
  return one.length < other.length ? -1 : 0;
}
