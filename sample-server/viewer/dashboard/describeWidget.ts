import { encodeHostCode } from "../../widgets/drills/hostCodes.ts";
import { type Fields, toFields } from "../../widgets/json.ts";
import type { WidgetAnswer } from "../../widgets/WidgetAnswer.ts";
import { addControls, describeActions } from "../grids/addControls.ts";
import { describeGrid } from "../grids/describeGrid.ts";
import { addOwnFigures, type OwnFigures } from "../grids/ownFigures.ts";
import type { WidgetChanges } from "./changes.ts";

/** Describes a widget in the format of the web viewer, with the selected member and one page of the grid. */
export function describeWidget(
  answer: WidgetAnswer,
  changes: WidgetChanges,
  pageSize: number,
  ownFigures: OwnFigures,
): WidgetAnswer {
  const properties: Fields = {
    showGridToolbar: true,
    ...toFields(answer.properties),
    gridPaging: { pageSize },
    ...changes.properties,
  };
  return {
    ...answer,
    widgetType: answer.type,
    context: { ...toFields(answer.context), ...describeActions(answer.type, changes) },
    properties: {
      ...properties,
      rowsGroupedBySansDefault: properties.rowsGroupedBy,
      columnsGroupedBySansDefault: properties.columnsGroupedBy,
    },
    gridProperties: {
      ...toFields(answer.gridProperties),
      isSwappedGrid: properties.rowsGroupedBy === "measure",
    },
    ...(answer.swapGrid !== undefined && {
      swapGrid: {
        ...addControls(
          describeGrid(
            addOwnFigures(toFields(answer.swapGrid), properties.ownFigure, ownFigures, changes),
            changes.page ?? 1,
            pageSize,
          ),
          changes,
        ),
        message: answer.message ?? null,
      },
    }),
    selectedMember: describeSelected(changes),
    selectedPath: changes.selected?.path ?? [],
    // The viewer keeps fields that an answer leaves out. Null removes the message when the grid has figures
    // again.
    message: answer.message ?? null,
  };
}

function describeSelected({ selected }: WidgetChanges): Fields {
  if (!selected) return { index: -1 };
  const { index, hostCode, name } = selected;
  return { index, hostCode, encodedHostCode: encodeHostCode(hostCode), name };
}
