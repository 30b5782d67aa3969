import { isObject } from "../../../shared/core/json.ts";
import {
  readBoolean,
  readList,
  readObject,
  readOneOf,
  readText,
} from "../../../shared/core/readers.ts";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { type KeyDimension, readKeyDimension } from "./KeyDimension.ts";

type DateOption = "auto" | "userDefined";
type FilterOption = "none" | "auto" | "userDefined";

/** The characters that can separate the parts of a header, with the text keys of their names. */
export const DELIMITERS = {
  pipe: "DELIMITER_PIPE",
  backslash: "DELIMITER_BACKSLASH",
  frontslash: "DELIMITER_FRONTSLASH",
  comma: "DELIMITER_COMMA",
  dashed: "DELIMITER_DASHED",
  longDash: "DELIMITER_LONG_DASH",
  colon: "DELIMITER_COLON",
  dot: "DELIMITER_DOT",
} as const satisfies Readonly<Record<string, keyof EmbeddedTexts>>;

type Delimiter = keyof typeof DELIMITERS;

/**
 * The content of the header that spans all columns with the same dates: the dates or a text of the user, and
 * the names of filters.
 */
export interface HeaderConfiguration {
  readonly dateOption: DateOption;
  readonly userDefinedDateOptionLabel: string;
  readonly filterOption: FilterOption;
  readonly userDefinedFilterOptionLabel: string;
  readonly prependKeyDimName: boolean;
  readonly delimiter: Delimiter;
  readonly selectedFilterKeyDims: readonly KeyDimension[];
}

const DEFAULT_CONFIGURATION: HeaderConfiguration = {
  dateOption: "auto",
  userDefinedDateOptionLabel: "",
  filterOption: "none",
  userDefinedFilterOptionLabel: "",
  prependKeyDimName: false,
  delimiter: "pipe",
  selectedFilterKeyDims: [],
};

const readFields = readObject<Partial<HeaderConfiguration>>({
  dateOption: readOneOf("auto", "userDefined"),
  userDefinedDateOptionLabel: readText,
  filterOption: readOneOf("none", "auto", "userDefined"),
  userDefinedFilterOptionLabel: readText,
  prependKeyDimName: readBoolean,
  delimiter: readOneOf(...(Object.keys(DELIMITERS) as Delimiter[])),
  selectedFilterKeyDims: readList(readKeyDimension),
});

export function readHeaderConfiguration(data: unknown): HeaderConfiguration {
  return { ...DEFAULT_CONFIGURATION, ...(isObject(data) && readFields(data)) };
}
