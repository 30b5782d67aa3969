import { toObject } from "../../shared/core/json.ts";
import type { Option } from "../controls/choices/Select.tsx";
import { isSameId } from "../host/HostApi.ts";
import type { FilterHost, PriceBasis } from "./FilterHost.ts";

/** A key whose members can be filtered, as the server lists it. */
export interface FilterKey extends Option<unknown> {
  readonly keyId: unknown;
}

export function readFilterKey(stored: unknown): FilterKey | undefined {
  const { keyId, keyDescription, label } = toObject(stored);
  if (keyId == null) return undefined;
  return { keyId, value: String(keyId), label: String(keyDescription ?? label ?? "") };
}

/**
 * Returns the cube of the stored filter, or for a new filter the page's current one. The page's list of cubes
 * may be empty.
 */
export function findInitialCube(host: FilterHost): Option<unknown> {
  const { availableCubeOptions: cubes = [], cubeId = 0, existingDynamicFilter } = host;
  const cubeIdToFind = existingDynamicFilter ? existingDynamicFilter.cubeId : cubeId;
  const listed = cubes.find(({ value }) => isSameId(value, cubeIdToFind)) ?? cubes[0];
  return listed ?? { value: cubeIdToFind, label: "" };
}

export function findInitialPriceBasis({
  equivs = [],
  existingDynamicFilter,
}: FilterHost): PriceBasis | undefined {
  const { equivId, equivName } = toObject(existingDynamicFilter);
  const isStored = ({ id, value }: PriceBasis) =>
    equivId == null ? value === equivName : isSameId(id, equivId);
  return equivs.find(isStored) ?? equivs[0];
}
