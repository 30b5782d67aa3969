import { isObject, type JsonObject, toObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readBoolean,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../shared/core/readers.ts";
import type { Features } from "../connection/Features.ts";
import type { DownLevel } from "./WidgetParameters.ts";

/**
 * A key, and usually one of its dimensions, to which members belong. In drill steps, the dimension is in
 * `dimensionId` and `dimensionName` instead of `dimId` and `dimName`.
 */
export interface KeyDimension {
  readonly keyId?: number | undefined;
  readonly dimId?: number | undefined;
  readonly keyName?: string | undefined;
  readonly dimName?: string | undefined;
  readonly keyDescription?: string | undefined;
  readonly dimensionDescription?: string | undefined;
  readonly displayText?: string | undefined;
  /** If set, only the members of this collection count, not all members of the dimension. */
  readonly collectionId?: string | undefined;
  /** Whether the rows of this key and dimension are expanded by default. */
  readonly isExpanded?: boolean | undefined;
  readonly byType?: string | undefined;
}

export const keyDimensionReaders = {
  keyId: readNumber,
  dimId: readNumber,
  keyName: readText,
  dimName: readText,
  keyDescription: readText,
  dimensionDescription: readText,
  displayText: readTextOrNumber,
  collectionId: readText,
  isExpanded: readBoolean,
  byType: readText,
};

export const readKeyDimension: Reader<KeyDimension> = readObject<KeyDimension>(keyDimensionReaders);

/**
 * Returns the ids as a text, such as "1 3", or "1 -1" without a dimension. Accepts all formats of answers and
 * steps.
 */
export function keyDimensionIdOf(record: object): string {
  const { keyId, dimId, dimensionId = dimId } = unwrapKeyDimension(toObject(record));
  return `${keyId} ${readNumber(dimensionId) ?? -1}`;
}

/** Returns the names of a key and dimension, as drill steps contain them. */
export function keyNamesForStep({ keyName, dimName }: KeyDimension): DownLevel {
  return { keyName, dimensionName: dimName };
}

/** Returns the fields for a drill step that groups a widget by this key and dimension. */
export function groupingStepFields(by: KeyDimension, features: Features): DownLevel {
  const { keyId, keyName, dimId: dimensionId, dimName: dimensionName } = by;
  // Servers without this feature identify the dimension by its name.
  if (!features.hasFeature("downlevelParamSupportsKeyDim")) {
    return { dimensionName, keyName, keyId };
  }
  const { dimensionDescription, keyDescription, isExpanded } = by;
  return {
    keyDimension: {
      keyId,
      dimensionId,
      dimensionName,
      keyName,
      dimensionDescription,
      keyDescription,
      isExpanded,
      ...collectionIdField(by),
    },
  };
}

export function collectionIdField({ collectionId }: KeyDimension = {}): { collectionId?: string } {
  return collectionId === undefined ? {} : { collectionId };
}

/** Some drill steps contain the key and dimension in a separate object, under one of two names. */
function unwrapKeyDimension(record: JsonObject): JsonObject {
  return [record.keyDim, record.keyDimension].find(isObject) ?? record;
}
