import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";

/** An entry in the server's list of measures, or a group of measures that share their dates. */
export type MeasureEntry = JsonObject;

const ENTRY_TYPES = [
  "description",
  "dimension",
  "group",
  "customField",
  "lineItemInvoiceNumber",
  "exception",
];
/** The server uses other names for these types in its list of available measures. */
const TYPE_ALIASES: { readonly [type: string]: string } = {
  keyDescription: "description",
  keyDimension: "dimension",
};

/** Reads the list of a widget's measures. Returns undefined if the server has not sent it. */
export function readMeasureEntries(parameters: unknown): readonly MeasureEntry[] | undefined {
  const responses = isObject(parameters) ? parameters.parameterResponses : undefined;
  if (!Array.isArray(responses)) return undefined;
  return responses.filter(isObject).map((entry) => ({ ...entry, type: measureTypeOf(entry) }));
}

/**
 * Returns the type of an entry. Servers use several names for measures, so all unknown types count as
 * measures.
 */
export function measureTypeOf({ type }: JsonObject): string {
  const name = TYPE_ALIASES[String(type)] ?? String(type);
  return ENTRY_TYPES.includes(name) ? name : "measure";
}

/**
 * Returns a text that identifies the measure of an entry. Undefined for groups, and for all other entries
 * without an id.
 */
function identifierOf(entry: MeasureEntry): string | undefined {
  const { customFieldId, dimId, keyId, measureId, type } = entry;
  switch (type) {
    case "measure":
      return `measure_${measureId}`;
    case "customField":
      return `customField_${customFieldId}`;
    case "description":
      return `description_${keyId}_${descriptionIndexOf(entry)}`;
    case "dimension":
      return `dimension_${keyId}.${dimId}`;
    case "lineItemInvoiceNumber":
      return "lineItemInvoiceNumber";
    default:
      return undefined;
  }
}

/**
 * Whether both entries stand for the same measure. Several groups can contain the same measure, so
 * `requireSameGroup` also compares the groups.
 */
export function isSameMeasure(
  one: MeasureEntry,
  other: MeasureEntry,
  requireSameGroup: boolean,
): boolean {
  if (one.exceptionType || other.exceptionType) return one.exceptionType === other.exceptionType;
  const identifier = identifierOf(one);
  if (identifier === undefined || identifier !== identifierOf(other)) return false;
  return !requireSameGroup || String(one.groupId) === String(other.groupId);
}

function descriptionIndexOf({ keyDescId, keyDescriptionIndex }: MeasureEntry): unknown {
  return typeof keyDescriptionIndex === "number" ? keyDescriptionIndex : keyDescId;
}

/** Returns an entry in the format for requests. Missing values are sent as null. */
export function generateMeasureParams(entry: MeasureEntry): JsonObject {
  const { exceptionType, groupId, isHidden, isRemoved, isTemporal, cubeId, seriesId, type } = entry;
  const params = {
    type,
    isHidden,
    exceptionType,
    groupId,
    seriesId,
    cubeId,
    isTemporal,
    ...(isRemoved !== undefined && { isRemoved }),
    ...(isRemoved !== true && { isAdded: true }),
    ...identifierFields(entry),
  };
  return Object.fromEntries(Object.entries(params).map(([name, value]) => [name, value ?? null]));
}

function identifierFields(entry: MeasureEntry): JsonObject {
  const { customFieldId, customFieldName, dimId, keyId, measureId, type } = entry;
  switch (type) {
    case "measure":
      return { measureId };
    case "dimension":
      return { dimId, keyId };
    case "description": {
      const index = descriptionIndexOf(entry);
      return { keyId, keyDescId: index, keyDescriptionIndex: index };
    }
    case "group":
      return { customFieldName };
    case "customField":
      return { customId: customFieldId, customFieldId };
    default:
      return {};
  }
}

export function displayTextOf(entry: MeasureEntry, texts: Texts): string {
  const { customFieldName, description, exceptionType, fieldName, type } = entry;
  if (exceptionType) return exceptionText(String(exceptionType), texts);
  if (!customFieldName) return String(fieldName || description || "");
  const isDescribed = type === "description" || type === "dimension";
  const origin = type === "measure" ? fieldName : isDescribed && description;
  return origin ? `${customFieldName} (${origin})` : String(customFieldName);
}

function exceptionText(exceptionType: string, texts: Texts): string {
  const known: { readonly [type: string]: string } = {
    totals: texts.IDS_TOTALS_TITLE,
    passed: texts.IDS_CDTYPE_PASSED,
    percentpassed: texts.IDS_CDTYPE_PASSED_PERCENT,
    failed: texts.IDS_CDTYPE_FAILED,
    percentfailed: texts.IDS_CDTYPE_FAILED_PERCENT,
  };
  return known[exceptionType.toLowerCase()] ?? exceptionType;
}
