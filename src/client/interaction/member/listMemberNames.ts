import { isObject, type JsonObject } from "../../../shared/core/json.ts";
import type { Texts } from "../../../shared/text/texts.ts";
import { type KeyDimension, readKeyDimension } from "../../widgets/keyDimension.ts";
import type { TappedMember } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";

/** The name of a member. The label is its key and dimension, such as "Store.Region". */
interface MemberName {
  readonly label: string;
  readonly name: string;
}

/**
 * Returns the name of the tapped member. In a cross tab, returns two names, because a figure there belongs to
 * two members.
 */
export function listMemberNames(
  widget: Widget,
  member: TappedMember,
  texts: Texts,
): readonly MemberName[] {
  const steps = (member.drillActions ?? []).filter(isObject);
  if (!steps.some(({ isCrossBy }) => isCrossBy)) return [createMemberName(widget, member, texts)];
  return steps.map(({ keyDim, memberDescription }) => ({
    label: formatKeyDimension(readKeyDimension(keyDim) ?? {}, texts),
    name: String(memberDescription ?? ""),
  }));
}

function createMemberName(widget: Widget, member: TappedMember, texts: Texts): MemberName {
  const memberName = createNameFromGrouping(widget, member, texts);
  const header = memberName.name ? undefined : findRowHeader(widget, member);
  if (typeof header?.text !== "string") return memberName;
  return { name: header.text, label: getHeaderLabel(header, texts) ?? memberName.label };
}

function createNameFromGrouping(widget: Widget, member: TappedMember, texts: Texts): MemberName {
  const { dateRanges } = widget.tooltipData ?? {};
  const groupBy = readKeyDimension(widget.tooltipData?.groupBy);
  if (groupBy && !widget.showsSingleMember) {
    const level = (member.path ?? member.drillActions ?? []).length - 1;
    const by = level > 0 ? (widget.drillableBys[level] ?? groupBy) : groupBy;
    return { label: formatKeyDimension(by, texts), name: member.name };
  }
  // A gauge has no grouping, but its value can belong to a member.
  if (widget.kind === "gauge" && member.name)
    return { label: texts.MEMBER_NAME, name: member.name };
  const [range]: unknown[] = Array.isArray(dateRanges) ? dateRanges : [];
  if (!isObject(range)) return { label: "", name: member.name };
  const [field] = member.dataFields;
  const dates = (field && "dateString" in field && field.dateString) || formatMonths(range);
  return { label: texts.IDS_ST_ADM_DATE_RANGE, name: member.name || dates };
}

function formatKeyDimension(keyDimension: KeyDimension, texts: Texts): string {
  const { byType, collectionId, dimName, displayText, keyName } = keyDimension;
  if (byType === "lineItem") return texts.IDS_ST_DATE;
  const parts = collectionId !== undefined || !keyName ? [displayText] : [keyName, dimName];
  return parts.filter(Boolean).join(".");
}

/** Returns a text such as "03/2023-02/2024". */
function formatMonths({ startDate, endDate }: JsonObject): string {
  const months = [startDate, endDate].flatMap((date) => {
    const [, year, month] = /^(\d{4})-(\d{2})/.exec(String(date ?? "")) ?? [];
    return year && month ? [`${month}/${year}`] : [];
  });
  return months.join("-");
}

/**
 * Finds the header of a tapped row. If the columns are members, the rows are measures and dates, and only
 * their headers contain the names.
 */
function findRowHeader({ rawGrid }: Widget, { row }: TappedMember): JsonObject | undefined {
  const headers = isObject(rawGrid?.rows) ? rawGrid.rows.headerMap : undefined;
  const { rowId } = row ?? {};
  const header =
    rowId && isObject(headers) && Object.hasOwn(headers, rowId) ? headers[rowId] : undefined;
  return isObject(header) ? header : undefined;
}

/**
 * Returns the label for a header. Undefined for the header of a member, whose label comes from the widget's
 * grouping.
 */
function getHeaderLabel(header: JsonObject, texts: Texts): string | undefined {
  const { headerType, headerSubType, measureName } = header;
  const isDescription = headerSubType === "description";
  if (headerType === "measure") return texts.MEASURE;
  if (headerType === "dateTime") return isDescription ? texts.IDS_DESCRIPTION : texts.IDS_DATE;
  if (headerType !== "measureField") return undefined;
  if (isDescription) return texts.IDS_DESCRIPTION;
  return typeof measureName === "string" ? measureName : texts.IDS_ST_DATA_TYPE_D;
}
