import { toObject } from "../../../shared/core/json.ts";
import { readText } from "../../../shared/core/readers.ts";

/** A dimension of a key, in the server's own ids. Without `dimId` it is the key itself. */
export interface KeyDim {
  readonly keyId: unknown;
  readonly dimId?: unknown;
}

/** One that a user can choose. */
export interface NamedKeyDim extends KeyDim {
  readonly name: string;
}

export function readKeyDim(given: unknown): KeyDim | undefined {
  const { keyId, dimId, dimensionId = dimId } = toObject(given);
  if (keyId == null) return undefined;
  return dimensionId === undefined ? { keyId } : { keyId, dimId: dimensionId };
}

/** With the name of the key, as different keys may have dimensions of the same name. */
export function readNamedKeyDim(given: unknown): NamedKeyDim | undefined {
  const keyDim = readKeyDim(given);
  if (!keyDim) return undefined;
  const names = toObject(given);
  const find = (...fields: string[]) => fields.map((field) => readText(names[field])).find(Boolean);
  // Filters have the descriptions that users know, dimensions of the dashboard only names.
  const key = find("keyDescription", "keyName");
  const dimension = find("dimensionDescription", "dimName", "dimensionName");
  const name = join([key, dimension]) || find("name");
  // Without names, its ids have to tell it from the others.
  return { ...keyDim, name: name ?? join(Object.values(keyDim)) };
}

const join = (parts: readonly unknown[]) => parts.filter((part) => part != null).join(", ");

/** Filters of a whole key have this dimension, or none. */
const NO_DIMENSION = -1;

export function isSameKeyDim(one: KeyDim, other: KeyDim): boolean {
  const describe = ({ keyId, dimId }: KeyDim) => `${keyId} ${dimId ?? NO_DIMENSION}`;
  return describe(one) === describe(other);
}
