import { toObject } from "../../../shared/core/json.ts";
import { readText } from "../../../shared/core/readers.ts";

/** A dimension of a key, such as "Store, Region". Without `dimId`, the whole key. */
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

/**
 * Reads a dimension. Its name starts with that of its key, because several keys may have dimensions with the
 * same name.
 */
export function readNamedKeyDimension(data: unknown): NamedKeyDimension | undefined {
  const keyDim = readKeyDimension(data);
  if (!keyDim) return undefined;
  const names = toObject(data);
  const readFirst = (...fields: string[]) =>
    fields.map((field) => readText(names[field])).find(Boolean);
  // Prefer the descriptions, because users know these names. Some data has only the other names.
  const key = readFirst("keyDescription", "keyName");
  const dimension = readFirst("dimensionDescription", "dimName", "dimensionName");
  const name = joinNames([key, dimension]) || readFirst("name");
  // If the data contains no name at all, show the ids.
  return { ...keyDim, name: name ?? joinNames(Object.values(keyDim)) };
}

const joinNames = (parts: readonly unknown[]) => parts.filter((part) => part != null).join(", ");

/** In filters for a whole key, `dimId` has this value or is missing. */
const NO_DIMENSION = -1;

export function isSameKeyDimension(one: KeyDimension, other: KeyDimension): boolean {
  const describe = ({ keyId, dimId }: KeyDimension) => `${keyId} ${dimId ?? NO_DIMENSION}`;
  return describe(one) === describe(other);
}
