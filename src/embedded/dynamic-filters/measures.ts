import {
  type Reader,
  readList,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import type { Option } from "../controls/choices/Select.tsx";

export interface Measure extends Option {
  /** The ids of the keys whose members have this measure. */
  readonly availableIn: readonly string[];
}

export interface MeasureGroup {
  readonly label: string;
  readonly options: readonly Measure[];
}

const readMeasure = readObject<Measure>(
  {
    value: readTextOrNumber,
    label: readText,
    availableIn: readList(readTextOrNumber),
    isDisabled: () => undefined,
  },
  ...(["value", "label", "availableIn"] as const),
);

export const readMeasures: Reader<readonly MeasureGroup[]> = readList(
  readObject<MeasureGroup>({ label: readText, options: readList(readMeasure) }, "options"),
);

/** Returns the measures that the members of this key have. */
export function listMeasuresOfKey(
  groups: readonly MeasureGroup[],
  keyId: unknown,
): readonly MeasureGroup[] {
  return groups
    .map((group) => ({
      ...group,
      options: group.options.filter(({ availableIn }) => availableIn.includes(String(keyId))),
    }))
    .filter(({ options }) => options.length > 0);
}
