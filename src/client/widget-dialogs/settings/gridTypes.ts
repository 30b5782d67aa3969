import type { JsonObject } from "../../../shared/core/json.ts";
import { readWord } from "../../../shared/core/readers.ts";
import type { Texts } from "../../../shared/text/texts.ts";

/** Which way round a grid stands: what its rows are grouped by, and what its columns. */
export interface GridType {
  readonly viewTitle: string;
  readonly rowAxis: string;
  readonly colAxis: string;
}

/** What a server offers for a widget, which may be about a fixed list of members. */
export function listGridTypes(
  views: readonly JsonObject[],
  isListOn: boolean,
  texts: Texts,
): readonly GridType[] {
  return views.flatMap((view) =>
    "item1" in view ? readPair(view, isListOn, texts) : [readView(view, isListOn)],
  );
}

function readView(view: JsonObject, isListOn: boolean): GridType {
  const { title, rowsGroupedBy, columnsGroupedBy } = view;
  const { RowsGroupedByForKeyList, ColumnsGroupedByForKeyList } = isListOn ? view : {};
  return {
    viewTitle: readWord(title) ?? "",
    rowAxis: readWord(RowsGroupedByForKeyList || rowsGroupedBy) ?? "",
    colAxis: readWord(ColumnsGroupedByForKeyList || columnsGroupedBy) ?? "",
  };
}

/** Without `multiBy`, servers name each view once, and mean both ways round. */
function readPair(view: JsonObject, isListOn: boolean, texts: Texts): readonly GridType[] {
  if (Boolean(view.item4) !== isListOn) return [];
  const [viewTitle = "", rowAxis = "", colAxis = ""] = [view.item1, view.item2, view.item3].map(
    readWord,
  );
  const isStandard = viewTitle === texts.IDS_ADM_STANDARD;
  const swappedTitle = isStandard ? texts.SWAPPED : `${viewTitle} ${texts.SWAPPED}`;
  return [
    { viewTitle, rowAxis, colAxis },
    { viewTitle: swappedTitle, rowAxis: colAxis, colAxis: rowAxis },
  ];
}
