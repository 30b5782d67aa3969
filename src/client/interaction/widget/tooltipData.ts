import {
  type Reader,
  readBoolean,
  readList,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../shared/core/readers.ts";

interface GroupBy {
  readonly displayText: string;
}

export interface DateRangeInfo {
  /** The date as a text for the user, such as "2 Mar 2026". */
  readonly startString?: string;
  readonly endString?: string;
  readonly unitString?: string;
  /** The date with a time, such as "2026-03-02T00:00:00". */
  readonly startDate?: string;
  readonly endDate?: string;
}

interface FilterPart {
  readonly collectionName?: string;
  readonly dynamicFilter?: string;
  readonly members?: readonly { readonly name?: string; readonly hostCode?: string }[];
  readonly exclude?: boolean;
}

export interface FilterInfo {
  readonly keyDim?: { readonly keyDescription?: string; readonly dimensionDescription?: string };
  readonly filters?: readonly FilterPart[];
}

/**
 * The field `tooltipData` of a widget, in which the server describes the widget's settings. Settings that the
 * widget doesn't have are missing.
 */
export interface TooltipData {
  readonly title?: string;
  readonly groupBys?: readonly GroupBy[];
  /** Only used if there are no `groupBys`. */
  readonly groupBy?: GroupBy;
  readonly sortInfo?: string;
  readonly filters?: readonly FilterInfo[];
  readonly dateSelectorInactive?: boolean;
  readonly filtersInactive?: boolean;
  readonly conversionTables?: readonly string[];
  readonly dateRanges?: readonly DateRangeInfo[];
}

const readGroupBy = readObject<GroupBy>({ displayText: readTextOrNumber }, "displayText");

export const readTooltipData: Reader<TooltipData> = readObject<TooltipData>({
  title: readTextOrNumber,
  groupBys: readList(readGroupBy),
  groupBy: readGroupBy,
  sortInfo: readText,
  filters: readList(
    readObject<FilterInfo>({
      keyDim: readObject({
        keyDescription: readTextOrNumber,
        dimensionDescription: readTextOrNumber,
      }),
      filters: readList(
        readObject<FilterPart>({
          collectionName: readTextOrNumber,
          dynamicFilter: readText,
          members: readList(readObject({ name: readTextOrNumber, hostCode: readTextOrNumber })),
          exclude: readBoolean,
        }),
      ),
    }),
  ),
  dateSelectorInactive: readBoolean,
  filtersInactive: readBoolean,
  conversionTables: readList(readText),
  dateRanges: readList(
    readObject<DateRangeInfo>({
      startString: readText,
      endString: readText,
      unitString: readText,
      startDate: readText,
      endDate: readText,
    }),
  ),
});
