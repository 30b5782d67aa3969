import type { JsonObject } from "../../../shared/core/json.ts";
import { readTextOrNumber } from "../../../shared/core/readers.ts";
import type { Texts } from "../../../shared/text/texts.ts";

/**
 * A way to arrange a grid, for example with the members of the first group-by as rows ("firstBy") and the
 * measures as columns ("measure").
 */
export interface GridType {
  readonly viewTitle: string;
  readonly rowAxis: string;
  readonly colAxis: string;
}

/**
 * Returns the grid types that the server offers for a widget. `showsKeyMembers` is true if the widget lists
 * the members of a key itself, and not of one of its dimensions.
 */
export function listGridTypes(
  views: readonly JsonObject[],
  showsKeyMembers: boolean,
  texts: Texts,
): readonly GridType[] {
  return views.flatMap((view) =>
    "item1" in view
      ? readGridTypePair(view, showsKeyMembers, texts)
      : [readGridType(view, showsKeyMembers)],
  );
}

function readGridType(view: JsonObject, showsKeyMembers: boolean): GridType {
  const { title, rowsGroupedBy, columnsGroupedBy } = view;
  const { RowsGroupedByForKeyList, ColumnsGroupedByForKeyList } = showsKeyMembers ? view : {};
  return {
    viewTitle: readTextOrNumber(title) ?? "",
    rowAxis: readTextOrNumber(RowsGroupedByForKeyList || rowsGroupedBy) ?? "",
    colAxis: readTextOrNumber(ColumnsGroupedByForKeyList || columnsGroupedBy) ?? "",
  };
}

/**
 * Servers without `multiBy` send each type only once, but the user can also choose it with rows and columns
 * swapped. Returns both.
 */
function readGridTypePair(
  view: JsonObject,
  showsKeyMembers: boolean,
  texts: Texts,
): readonly GridType[] {
  if (Boolean(view.item4) !== showsKeyMembers) return [];
  const [viewTitle = "", rowAxis = "", colAxis = ""] = [view.item1, view.item2, view.item3].map(
    readTextOrNumber,
  );
  const isStandard = viewTitle === texts.IDS_ADM_STANDARD;
  const swappedTitle = isStandard ? texts.SWAPPED : `${viewTitle} ${texts.SWAPPED}`;
  return [
    { viewTitle, rowAxis, colAxis },
    { viewTitle: swappedTitle, rowAxis: colAxis, colAxis: rowAxis },
  ];
}
