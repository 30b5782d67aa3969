import {
  type Reader,
  readList,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../../shared/core/readers.ts";
import type { NodeFields } from "../tree/CollectionNode.ts";

const readAnswer = readObject({
  availableKeyDims: readList(
    readObject({
      keyId: readNumber,
      keyDescription: readTextOrNumber,
      nodeType: readText,
      dimensions: readList(
        readObject({ keyId: readNumber, dimId: readNumber, displayText: readTextOrNumber }),
      ),
    }),
  ),
});

/** Collections can't contain dates or prices. */
const EXCLUDED_NODE_TYPES = ["date", "equiv"];

/** Reads the keys with their dimensions. A key without dimensions contains its members directly. */
export const readKeyDimensions: Reader<readonly NodeFields[]> = (data) =>
  readAnswer(data)
    ?.availableKeyDims?.filter(({ nodeType = "" }) => !EXCLUDED_NODE_TYPES.includes(nodeType))
    .map(({ keyId, keyDescription, dimensions = [] }) => ({
      ...(keyId !== undefined && { keyId }),
      text: keyDescription || String(keyId ?? ""),
      leaf: dimensions.length === 0,
      children: dimensions.map(({ displayText = "", ...ids }) => ({
        ...(keyId !== undefined && { keyId }),
        ...ids,
        text: displayText,
        leaf: true,
      })),
    }));
