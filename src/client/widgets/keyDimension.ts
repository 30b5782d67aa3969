import { isObject, type JsonObject } from "../../shared/core/json.ts";
import type { Features } from "../connection/Features.ts";
import type { DownLevel } from "./WidgetParameters.ts";

/**
 * What members belong to: a key, and mostly one of its dimensions. The server's answers name the
 * dimension `dimId` and `dimName`, the steps of a drill `dimensionId` and `dimensionName`.
 */
export type KeyDimension = JsonObject;

/** Tells a key dimension from others, in whichever form it is given. */
export function keyTextOf(given: JsonObject): string {
  const { keyId, dimId, dimensionId = dimId } = named(given);
  return `${keyId} ${typeof dimensionId === "number" ? dimensionId : -1}`;
}

/** As steps name it that change how a path goes on. */
export function nameKeyDimension({ keyName, dimName }: KeyDimension): DownLevel {
  return { keyName, dimensionName: dimName };
}

/** As a step holds it that groups a widget anew. */
export function describeKeyDimension(by: KeyDimension, features: Features): DownLevel {
  const { keyId, keyName, dimId: dimensionId, dimName: dimensionName } = by;
  if (!features.hasFeature("downlevelParamSupportsKeyDim")) {
    return { dimensionName, keyName, dimensionId, keyId };
  }
  const { dimensionDescription, keyDescription, isExpanded } = by;
  return {
    keyDimension: {
      ...{ keyId, dimensionId, dimensionName, keyName },
      ...{ dimensionDescription, keyDescription, isExpanded },
      ...collectionOf(by),
    },
  };
}

/** The id of the collection whose members count, if they are those of one. */
export function collectionOf({ collectionId }: KeyDimension = {}): { collectionId?: string } {
  return typeof collectionId === "string" ? { collectionId } : {};
}

/** Steps hold it under one of two names, or are it themselves. */
function named(given: JsonObject): JsonObject {
  return [given.keyDim, given.keyDimension].find(isObject) ?? given;
}
