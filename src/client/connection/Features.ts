import { isObject, withoutNulls } from "../../shared/core/json.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Reader } from "../../shared/core/readers.ts";

export type FeatureFlags = { readonly [name: string]: unknown };

export const readFlags: Reader<FeatureFlags> = (given) =>
  isObject(given) ? withoutNulls(given) : undefined;

/** What the server allows and can do, as it said at sign-in. */
export class Features {
  /** From the settings of the chosen data set; they replace what the sign-in says. */
  overrides: FeatureFlags = {};
  apiVersion: string | undefined = undefined;
  flags: FeatureFlags = {};

  constructor() {
    observeFields(this);
  }

  setFeatureMap(flags: FeatureFlags, apiVersion: string | undefined): void {
    this.apiVersion = apiVersion;
    this.flags = {
      emailScreenshots: true,
      saveScreenshots: true,
      supportsLocationBoundingBox: versionCompare(apiVersion, "7.00.00") >= 0,
      ...flags,
      canShareDashboardAsFile: versionCompare(apiVersion, "6.20.00") >= 0,
      ...this.overrides,
    };
  }

  /** Nobody is signed in any more. */
  forget(): void {
    this.apiVersion = undefined;
    this.flags = {};
  }

  /** Strict: only a flag that is exactly true counts. */
  hasFeature(name: string): boolean {
    return this.flags[name] === true;
  }

  /** Lenient: a right that the server does not mention is granted. */
  hasRight(name: string): boolean {
    const right = this.flags[name] ?? "";
    return right === "" || Boolean(right);
  }

  /** Whether the server's version is later than the given one; an equal one is not. */
  checkSupportsMinimumServerAPI(major: number, minor: number, revision: number): boolean {
    if (!this.apiVersion) return false;
    const wanted = [major, minor, revision];
    const parts = this.apiVersion.split(".").map((part) => Number.parseInt(part, 10));
    const differing = wanted.findIndex((part, index) => parts[index] !== part);
    return differing >= 0 && (parts[differing] ?? Number.NaN) > (wanted[differing] ?? 0);
  }
}

/**
 * 1, 0 or -1 for a first version that is later, equal or earlier; of two that agree as far as both
 * go, the shorter is earlier. Not a number when either is no version.
 */
function versionCompare(first: string | undefined, second: string): number {
  const [one, other] = [first ?? "", second].map((version) => version.split("."));
  if (!one || !other || ![...one, ...other].every((part) => /^\d+$/.test(part))) return Number.NaN;
  for (const [index, part] of one.entries()) {
    const against = other[index];
    if (against === undefined) return 1;
    if (Number(part) !== Number(against)) return Number(part) > Number(against) ? 1 : -1;
  }
  return one.length < other.length ? -1 : 0;
}
