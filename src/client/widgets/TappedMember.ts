import type { JsonObject } from "../../shared/core/json.ts";

/** A member of a dimension that the user has tapped. */
export interface MemberReference {
  /** Undefined for anything but a single member, such as a total or a date. */
  readonly hostCode: string | undefined;
  readonly name: string;
  readonly keyId?: number;
  readonly dimId?: number;
}

/** A value of the member, as its card shows it. */
export interface MemberField {
  readonly fieldName: string;
  readonly fieldValue: string;
  readonly columnId?: string | undefined;
  readonly rowId?: string | undefined;
  readonly dateString?: string;
  readonly renderBarcode?: boolean;
  /** The value counts other members, and a tap on it opens their list. */
  readonly isSelectable?: boolean;
}

/** One level of the path to a member, in the format of drill steps. */
export interface PathLevel {
  readonly keyDim: JsonObject;
  readonly hostCodes: readonly string[];
  readonly memberDescription?: string | undefined;
}

/** The fields of the tapped row that decide which actions are available. */
interface TappedRow {
  /** If this is "total" or "average", the row can't be drilled into. */
  readonly rowId?: string;
  readonly leaf?: boolean;
  readonly isExpanded?: boolean;
  readonly isFocused?: boolean;
  readonly path?: unknown;
}

export interface TappedMember extends MemberReference {
  /** The member's values. An entry with a `groupName` is the title for the values after it. */
  readonly dataFields: readonly (MemberField | { readonly groupName: string })[];
  /** Only for charts: the drill steps that lead to the member. */
  readonly drillActions?: readonly object[];
  readonly row?: TappedRow;
  /**
   * Only for rows of a grid: the path from the first level to the member. Undefined for members on the first
   * level, which are drilled into by their host code.
   */
  readonly path?: readonly PathLevel[];
}
