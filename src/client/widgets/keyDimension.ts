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
 * The key that members belong to, and usually one of its dimensions. Answers have the dimension in `dimId`
 * and `dimName`, drill steps in `dimensionId` and `dimensionName`.
 */
export interface KeyDimension {
  readonly keyId?: number | undefined;
  readonly dimId?: number | undefined;
  readonly keyName?: string | undefined;
  readonly dimName?: string | undefined;
  readonly keyDescription?: string | undefined;
  readonly dimensionDescription?: string | undefined;
  readonly displayText?: string | undefined;
  /** Limits the members to those of this collection. */
  readonly collectionId?: string | undefined;
  /** The rows are expanded by default. */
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

/** Identifies a key and dimension, whatever their format. */
export function keyDimensionIdOf(given: object): string {
  const { keyId, dimId, dimensionId = dimId } = unwrapKeyDimension(toObject(given));
  return `${keyId} ${readNumber(dimensionId) ?? -1}`;
}

/** The format for steps that change how a path continues. */
export function pathStepFields({ keyName, dimName }: KeyDimension): DownLevel {
  return { keyName, dimensionName: dimName };
}

/** The format for steps that change the grouping of a widget. */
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

/** The id of the collection that limits the members, if there is one. */
export function collectionIdField({ collectionId }: KeyDimension = {}): { collectionId?: string } {
  return collectionId === undefined ? {} : { collectionId };
}

/** Steps have it under one of two names, or directly. */
function unwrapKeyDimension(given: JsonObject): JsonObject {
  return [given.keyDim, given.keyDimension].find(isObject) ?? given;
}
