import type { JsonObject } from "../../shared/core/json.ts";

/** A member of a dimension, wherever it was tapped. */
export interface MemberReference {
  /** Undefined for what stands for no single member, such as a total or a date. */
  readonly hostCode: string | undefined;
  readonly name: string;
  readonly keyId?: number;
  readonly dimId?: number;
}

/** One value of what a panel says of a member. */
export interface MemberField {
  readonly fieldName: string;
  readonly fieldValue: string;
  readonly columnId?: string | undefined;
  readonly rowId?: string | undefined;
  readonly dateString?: string;
  readonly renderBarcode?: boolean;
  /** The value stands for members that a further widget can show. */
  readonly isSelectable?: boolean;
}

/** One level on the way to a member, as drills tell it to the server. */
export interface PathLevel {
  readonly keyDim: JsonObject;
  readonly hostCodes: readonly string[];
  readonly memberDescription?: string | undefined;
}

/** What the server says of a grid's row, and decides what can be done with it. */
interface TappedRow {
  /** "total" and "average" can't be drilled into. */
  readonly rowId?: string;
  readonly leaf?: boolean;
  readonly isExpanded?: boolean;
  readonly isFocused?: boolean;
  readonly path?: unknown;
}

/** All that is known of a member where it was tapped. */
export interface TappedMember extends MemberReference {
  /** Values, and captions of those that follow them. */
  readonly dataFields: readonly (MemberField | { readonly groupName: string })[];
  /** Of a chart: the steps down to the member. */
  readonly drillActions?: readonly object[];
  readonly row?: TappedRow;
  /**
   * Of a grid's row: the steps from the first level down to its member. One that stands on the
   * first level is drilled into by its host code instead.
   */
  readonly path?: readonly PathLevel[];
}
