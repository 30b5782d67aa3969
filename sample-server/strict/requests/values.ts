import {
  anyOf,
  anything,
  boolean,
  integer,
  just,
  listOf,
  mapOf,
  number,
  optional,
  orNull,
  record,
  text,
  textLike,
} from "../shapes.ts";

export const anyRecord = mapOf(anything);

export const id = anyOf(integer, text);

export const scalar = anyOf(text, number, just(null));

export const level = textLike(/^\S+ -?\d+$/);

const namedMember = record({ value: scalar, name: optional(orNull(text)) });

export const selectedMember = anyOf(text, number, namedMember);

export const selections = {
  dimension: optional(mapOf(listOf(selectedMember))),
  date: optional(scalar),
  equiv: optional(scalar),
  isExcluded: optional(mapOf(boolean)),
};

export const setSelections = mapOf(listOf(text));

export const member = record({ hostCode: text, description: optional(text) });

export const keyDimension = record({
  keyId: optional(orNull(integer)),
  dimId: optional(orNull(integer)),
  dimensionId: optional(orNull(integer)),
  keyName: optional(text),
  dimensionName: optional(text),
  dimName: optional(text),
  keyDescription: optional(text),
  dimensionDescription: optional(text),
  collectionId: optional(id),
  isExpanded: optional(boolean),
  "*": anything,
});
