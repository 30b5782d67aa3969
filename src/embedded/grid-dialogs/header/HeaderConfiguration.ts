import { isObject } from "../../../shared/core/json.ts";
import {
  type Reader,
  readFlag,
  readList,
  readObject,
  readText,
} from "../../../shared/core/readers.ts";
import { type KeyDim, readKeyDim } from "./keyDims.ts";

type DateOption = "auto" | "userDefined";
type FilterOption = "none" | "auto" | "userDefined";

/** In the order in which they are offered. */
export const DELIMITERS = [
  { value: "pipe", label: "Pipe" },
  { value: "backslash", label: "Backslash" },
  { value: "frontslash", label: "Frontslash" },
  { value: "comma", label: "Comma" },
  { value: "dashed", label: "Dashed" },
  { value: "longDash", label: "Long Dash" },
  { value: "colon", label: "Colon" },
  { value: "dot", label: "Dot" },
] as const;

type Delimiter = (typeof DELIMITERS)[number]["value"];

/** Of what the header above the columns of some dates is made. */
export interface HeaderConfiguration {
  readonly dateOption: DateOption;
  readonly userDefinedDateOptionLabel: string;
  readonly filterOption: FilterOption;
  readonly userDefinedFilterOptionLabel: string;
  readonly prependKeyDimName: boolean;
  readonly delimiter: Delimiter;
  readonly selectedFilterKeyDims: readonly KeyDim[];
}

const USUAL: HeaderConfiguration = {
  dateOption: "auto",
  userDefinedDateOptionLabel: "",
  filterOption: "none",
  userDefinedFilterOptionLabel: "",
  prependKeyDimName: false,
  delimiter: "pipe",
  selectedFilterKeyDims: [],
};

const oneOf =
  <Value extends string>(...values: readonly Value[]): Reader<Value> =>
  (given) =>
    values.find((value) => value === given);

const readGiven = readObject<Partial<HeaderConfiguration>>({
  dateOption: oneOf("auto", "userDefined"),
  userDefinedDateOptionLabel: readText,
  filterOption: oneOf("none", "auto", "userDefined"),
  userDefinedFilterOptionLabel: readText,
  prependKeyDimName: readFlag,
  delimiter: oneOf(...DELIMITERS.map(({ value }) => value)),
  selectedFilterKeyDims: readList(readKeyDim),
});

export function readConfiguration(given: unknown): HeaderConfiguration {
  return { ...USUAL, ...(isObject(given) && readGiven(given)) };
}
