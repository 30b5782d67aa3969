import {
  type Reader,
  readFlag,
  readList,
  readObject,
  readText,
  readWord,
} from "../../../shared/core/readers.ts";

interface GroupBy {
  readonly displayText: string;
}

export interface DateRangeInfo {
  /** As the server writes them for people. */
  readonly startString?: string;
  readonly endString?: string;
  readonly unitString?: string;
  /** As dates with a time. */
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

/** What the server tells of the way a widget is set up. What does not apply is missing. */
export interface TooltipData {
  readonly title?: string;
  readonly groupBys?: readonly GroupBy[];
  /** Counts where there are no `groupBys`. */
  readonly groupBy?: GroupBy;
  readonly sortInfo?: string;
  readonly filters?: readonly FilterInfo[];
  readonly dateSelectorInactive?: boolean;
  readonly filtersInactive?: boolean;
  readonly conversionTables?: readonly string[];
  readonly dateRanges?: readonly DateRangeInfo[];
}

const readGroupBy = readObject<GroupBy>({ displayText: readWord }, "displayText");

export const readTooltipData: Reader<TooltipData> = readObject<TooltipData>({
  title: readWord,
  groupBys: readList(readGroupBy),
  groupBy: readGroupBy,
  sortInfo: readText,
  filters: readList(
    readObject<FilterInfo>({
      keyDim: readObject({ keyDescription: readWord, dimensionDescription: readWord }),
      filters: readList(
        readObject<FilterPart>({
          collectionName: readWord,
          dynamicFilter: readText,
          members: readList(readObject({ name: readWord, hostCode: readWord })),
          exclude: readFlag,
        }),
      ),
    }),
  ),
  dateSelectorInactive: readFlag,
  filtersInactive: readFlag,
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
