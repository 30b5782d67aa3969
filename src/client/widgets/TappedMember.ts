import type { JsonObject } from "../../shared/core/json.ts";

/** A member of a dimension that the user has tapped. */
export interface MemberReference {
  /** Undefined for anything but a single member, such as a total or a date. */
  readonly hostCode: string | undefined;
  readonly name: string;
  readonly keyId?: number;
  readonly dimId?: number;
}

/** A value in the panel about a member. */
export interface MemberField {
  readonly fieldName: string;
  readonly fieldValue: string;
  readonly columnId?: string | undefined;
  readonly rowId?: string | undefined;
  readonly dateString?: string;
  readonly renderBarcode?: boolean;
  /** The value stands for members that another widget can show. */
  readonly isSelectable?: boolean;
}

/** One level of the path to a member, in the format of drill steps. */
export interface PathLevel {
  readonly keyDim: JsonObject;
  readonly hostCodes: readonly string[];
  readonly memberDescription?: string | undefined;
}

/** The fields of a grid's row that decide what the user can do with it. */
interface TappedRow {
  /** Rows with "total" and "average" can't be drilled into. */
  readonly rowId?: string;
  readonly leaf?: boolean;
  readonly isExpanded?: boolean;
  readonly isFocused?: boolean;
  readonly path?: unknown;
}

export interface TappedMember extends MemberReference {
  /** Values, and captions for the values below them. */
  readonly dataFields: readonly (MemberField | { readonly groupName: string })[];
  /** For charts: the steps that lead to the member. */
  readonly drillActions?: readonly object[];
  readonly row?: TappedRow;
  /**
   * For rows of a grid: the steps from the first level to the member. Members on the first level are drilled
   * into by their host code instead.
   */
  readonly path?: readonly PathLevel[];
}
