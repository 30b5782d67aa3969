import { isObject, type JsonObject, toObject } from "../../shared/core/json.ts";
import {
  type Reader,
  readAmount,
  readFlag,
  readObject,
  readText,
  readWord,
} from "../../shared/core/readers.ts";
import type { Features } from "../connection/Features.ts";
import type { DownLevel } from "./WidgetParameters.ts";

/**
 * What members belong to: a key, and mostly one of its dimensions. The server's answers name the
 * dimension `dimId` and `dimName`, the steps of a drill `dimensionId` and `dimensionName`.
 */
export interface KeyDimension {
  readonly keyId?: number | undefined;
  readonly dimId?: number | undefined;
  readonly keyName?: string | undefined;
  readonly dimName?: string | undefined;
  readonly keyDescription?: string | undefined;
  readonly dimensionDescription?: string | undefined;
  readonly displayText?: string | undefined;
  /** Only the members of this collection count. */
  readonly collectionId?: string | undefined;
  /** Its rows stand open without a tap. */
  readonly isExpanded?: boolean | undefined;
  readonly byType?: string | undefined;
}

export const keyDimensionReaders = {
  keyId: readAmount,
  dimId: readAmount,
  keyName: readText,
  dimName: readText,
  keyDescription: readText,
  dimensionDescription: readText,
  displayText: readWord,
  collectionId: readText,
  isExpanded: readFlag,
  byType: readText,
};

export const readKeyDimension: Reader<KeyDimension> = readObject<KeyDimension>(keyDimensionReaders);

/** Tells a key dimension from others, in whichever form it is given. */
export function keyTextOf(given: object): string {
  const { keyId, dimId, dimensionId = dimId } = named(toObject(given));
  return `${keyId} ${readAmount(dimensionId) ?? -1}`;
}

/** As steps name it that change how a path goes on. */
export function nameKeyDimension({ keyName, dimName }: KeyDimension): DownLevel {
  return { keyName, dimensionName: dimName };
}

/** As a step holds it that groups a widget anew. */
export function describeKeyDimension(by: KeyDimension, features: Features): DownLevel {
  const { keyId, keyName, dimId: dimensionId, dimName: dimensionName } = by;
  // Without the feature, servers know the dimension by its name.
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
      ...collectionOf(by),
    },
  };
}

/** The id of the collection whose members count, if they are those of one. */
export function collectionOf({ collectionId }: KeyDimension = {}): { collectionId?: string } {
  return collectionId === undefined ? {} : { collectionId };
}

/** Steps hold it under one of two names, or are it themselves. */
function named(given: JsonObject): JsonObject {
  return [given.keyDim, given.keyDimension].find(isObject) ?? given;
}
