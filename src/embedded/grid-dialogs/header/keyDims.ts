import { toObject } from "../../../shared/core/json.ts";
import { readText } from "../../../shared/core/readers.ts";

/**
 * Identifies a dimension of a key, such as "Store, Region". Without `dimId`, it stands for the key itself.
 */
export interface KeyDimension {
  readonly keyId: unknown;
  readonly dimId?: unknown;
}

export interface NamedKeyDimension extends KeyDimension {
  readonly name: string;
}

export function readKeyDimension(given: unknown): KeyDimension | undefined {
  const { keyId, dimId, dimensionId = dimId } = toObject(given);
  if (keyId == null) return undefined;
  return dimensionId === undefined ? { keyId } : { keyId, dimId: dimensionId };
}

/** The name starts with that of the key, because several keys may have dimensions with the same name. */
export function readNamedKeyDimension(given: unknown): NamedKeyDimension | undefined {
  const keyDim = readKeyDimension(given);
  if (!keyDim) return undefined;
  const names = toObject(given);
  const find = (...fields: string[]) => fields.map((field) => readText(names[field])).find(Boolean);
  // Prefer the descriptions, which are the names that users know. Dimensions of the dashboard don't have
  // them.
  const key = find("keyDescription", "keyName");
  const dimension = find("dimensionDescription", "dimName", "dimensionName");
  const name = join([key, dimension]) || find("name");
  // Without any name, show the ids.
  return { ...keyDim, name: name ?? join(Object.values(keyDim)) };
}

const join = (parts: readonly unknown[]) => parts.filter((part) => part != null).join(", ");

/** Filters for a whole key have this `dimId`, or none. */
const NO_DIMENSION = -1;

export function isSameKeyDimension(one: KeyDimension, other: KeyDimension): boolean {
  const describe = ({ keyId, dimId }: KeyDimension) => `${keyId} ${dimId ?? NO_DIMENSION}`;
  return describe(one) === describe(other);
}
