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

export function readKeyDimension(data: unknown): KeyDimension | undefined {
  const { keyId, dimId, dimensionId = dimId } = toObject(data);
  if (keyId == null) return undefined;
  return dimensionId === undefined ? { keyId } : { keyId, dimId: dimensionId };
}

/** The name starts with that of the key, because several keys may have dimensions with the same name. */
export function readNamedKeyDimension(data: unknown): NamedKeyDimension | undefined {
  const keyDim = readKeyDimension(data);
  if (!keyDim) return undefined;
  const names = toObject(data);
  const readFirst = (...fields: string[]) =>
    fields.map((field) => readText(names[field])).find(Boolean);
  // Prefer the descriptions, which are the names that users know. Dimensions of the dashboard don't have
  // them.
  const key = readFirst("keyDescription", "keyName");
  const dimension = readFirst("dimensionDescription", "dimName", "dimensionName");
  const name = joinNames([key, dimension]) || readFirst("name");
  // Without any name, show the ids.
  return { ...keyDim, name: name ?? joinNames(Object.values(keyDim)) };
}

const joinNames = (parts: readonly unknown[]) => parts.filter((part) => part != null).join(", ");

/** Filters for a whole key have this `dimId`, or none. */
const NO_DIMENSION = -1;

export function isSameKeyDimension(one: KeyDimension, other: KeyDimension): boolean {
  const describe = ({ keyId, dimId }: KeyDimension) => `${keyId} ${dimId ?? NO_DIMENSION}`;
  return describe(one) === describe(other);
}
