import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { getSid } from "../../host/page.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { Draft, Sheet } from "./figures.ts";
import { isClear, startEdit, writeAs } from "./numericEdit.ts";

/** The cells of a grid in which users may enter figures. Headers stand before them, and totals behind. */
export function sheetOf(grid: GridWidget, size: GridCursor["size"]): Sheet {
  const find = (row: number, column: number): GridPlace | undefined => {
    const line = grid.rows.lines[row - 1];
    const def = grid.columns.shown[column]?.def;
    return line && def && { line, def, isTotal: false };
  };
  return {
    ...size,
    isForFigure({ row, column }) {
      const place = find(row, column);
      if (place && !place.line.row) return undefined;
      return place !== undefined && grid.canEdit(place);
    },
    begin({ row, column }, key) {
      const place = find(row, column);
      return place && openFigure(grid, place, key);
    },
    isClear: isClearDraft,
  };
}

/** Without a key, it was a double click. */
export function openFigure(grid: GridWidget, place: GridPlace, key?: string): Draft | undefined {
  if (!grid.canEdit(place)) return undefined;
  const sign = getDecimalSign();
  const told = place.line.row?.[place.def.colId];
  const sent = grid.sentFigures.find(place);
  const shown = sent === undefined ? told : writeAs(told, sent, sign);
  const start = startEdit(shown, sign, key);
  return start && { ...start, cell: { place, sid: getSid(), shown } };
}

/** Whether it can be told what is meant. */
export function isClearDraft({ cell, text }: Draft): boolean {
  return isClear(text, cell?.shown, getDecimalSign());
}
