import { toObject } from "../../../shared/core/json.ts";
import { readAmount, readText } from "../../../shared/core/readers.ts";

/** A dimension of a key. Without `dimId` it is the key itself. */
export interface KeyDim {
  readonly keyId: number;
  readonly dimId?: number;
}

/** One that a user can choose. */
export interface NamedKeyDim extends KeyDim {
  readonly name: string;
}

export function readKeyDim(given: unknown): KeyDim | undefined {
  const { keyId, dimId, dimensionId } = toObject(given);
  const key = readAmount(keyId);
  const dimension = readAmount(dimId ?? dimensionId);
  if (key === undefined) return undefined;
  // Some servers write -1 where there is no dimension.
  return dimension === undefined || dimension < 0
    ? { keyId: key }
    : { keyId: key, dimId: dimension };
}

/** With the name of the key, as different keys may have dimensions of the same name. */
export function readNamedKeyDim(given: unknown): NamedKeyDim | undefined {
  const keyDim = readKeyDim(given);
  const { keyName, dimName, dimensionName } = toObject(given);
  const names = [readText(keyName), readText(dimName) ?? readText(dimensionName)];
  return keyDim && { ...keyDim, name: names.filter(Boolean).join(", ") };
}

export function isSameKeyDim(one: KeyDim, other: KeyDim): boolean {
  return one.keyId === other.keyId && one.dimId === other.dimId;
}
