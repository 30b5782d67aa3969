import { type Fields, toFields, toList } from "../../widgets/json.ts";

const FIELD = "own_figure";

/** Adds a column in which users enter figures of their own, if the widget names one. */
export function addOwnFigure(grid: Fields, name: unknown): Fields {
  if (typeof name !== "string") return grid;
  const { headerTrees, headerMap, ...columns } = toFields(grid.columns);
  const header = {
    ...{ dataIndex: FIELD, text: name, width: 80, align: "right" },
    ...{ headerSubType: "customField", userDefinedVariableName: name },
  };
  return {
    ...grid,
    columns: {
      ...columns,
      headerTrees: [...toList(headerTrees), { id: FIELD }],
      headerMap: { ...toFields(headerMap), [FIELD]: header },
    },
  };
}
