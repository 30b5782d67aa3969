import {
  anyOf,
  anything,
  boolean,
  integer,
  listOf,
  mapOf,
  number,
  oneOf,
  optional,
  orNull,
  record,
  text,
  textMatching,
} from "../shapes.ts";

export const anyRecord = mapOf(anything);

export const id = anyOf(integer, text);

export const scalar = anyOf(text, number, oneOf(null));

export const level = textMatching(/^\S+ -?\d+$/);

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

/** May be a copy of what the server has sent, with null fields and with ids as text. */
export const keyDimension = record({
  keyId: optional(orNull(id)),
  dimId: optional(orNull(id)),
  dimensionId: optional(orNull(id)),
  keyName: optional(orNull(text)),
  dimensionName: optional(orNull(text)),
  dimName: optional(orNull(text)),
  keyDescription: optional(orNull(text)),
  dimensionDescription: optional(orNull(text)),
  collectionId: optional(orNull(id)),
  isExpanded: optional(orNull(boolean)),
  "*": anything,
});

/** The form fields of a search for members. */
export const textSearch = {
  memberSearchText: text,
  isBeginsWith: boolean,
  isCaseSensitive: boolean,
  isHostCodeSearch: boolean,
};
