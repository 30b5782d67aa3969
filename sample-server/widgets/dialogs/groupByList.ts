import { listCollectionDimensions, listDimensions } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import type { DataWidget } from "../definition.ts";
import { describeDimension } from "../drills/selections.ts";
import { type Fields, parseJson, toFields, toList } from "../json.ts";
import { makeWidgetView, type WidgetView } from "../WidgetView.ts";
import { CROSS_BY_POSITION, canGroupBy } from "./grouping.ts";

/**
 * Returns the group-bys of a widget, in the format that clients get and send back. Dimensions into whose
 * members the user has drilled are no longer in the drill order.
 */
export function describeGroupBys(view: WidgetView) {
  const { crossBy, drill } = view;
  const levels = drill.levels.filter((dimension) => dimension !== crossBy);
  const above = drill.drillOrder.filter(
    (dimension) => dimension !== crossBy && !levels.includes(dimension),
  );
  return [
    ...above.map((dimension) => describeGroupBy(view, dimension, 0)),
    ...levels.map((dimension, index) => describeGroupBy(view, dimension, index + 1)),
    ...(crossBy ? [describeGroupBy(view, crossBy, CROSS_BY_POSITION)] : []),
  ].map((group, index) => ({ ...group, index }));
}

function describeGroupBy(view: WidgetView, dimension: Dimension, drillOrder: number) {
  return {
    ...describeDimension(view.company, dimension),
    drillOrder,
    isFirstBy: drillOrder === 1,
    isCrossBy: drillOrder === CROSS_BY_POSITION,
    isExpanded: view.drill.expanded.includes(dimension),
    isFiltered: view.filters.some((filter) => filter.dimension === dimension),
  };
}

/**
 * Returns a preview of the changed group-bys and, if requested, all group-bys that the cube offers. The
 * widget itself doesn't change.
 */
export function previewGroupBys(
  view: WidgetView,
  fields: Readonly<Record<string, string>>,
): Fields {
  const { parameter, widget } = view;
  const cubeId = Number(fields.cubeId || view.drill.cubeId);
  const groupBys = parseJson(fields.groupBys || undefined) ?? describeGroupBys(view);
  const downLevels = [...toList(parameter.downLevels), { groupBys, cubeId }];
  const preview = makeWidgetView(widget, { ...parameter, downLevels }, view);
  const selectedBys = describeGroupBys(preview);
  if (fields.includeAvailableBys !== "true") return { selectedBys };
  return { selectedBys, availableBys: listAvailableGroupBys(preview, selectedBys) };
}

function listAvailableGroupBys(view: WidgetView, selected: ReturnType<typeof describeGroupBys>) {
  return listDimensions(view.company)
    .filter((dimension) => canGroupBy(view.drill.cubeId, dimension))
    .flatMap((dimension) => [dimension, ...listCollectionDimensions(view.company, dimension)])
    .map((dimension, index) => {
      const group = describeGroupBy(view, dimension, 0);
      const found = selected.find((other) => isSame(group, other));
      return { ...group, ...found, index, isChecked: !!found };
    });
}

type Group = Omit<ReturnType<typeof describeGroupBy>, "index">;

function isSame(one: Group, other: Group): boolean {
  const isOfSame = one.keyId === other.keyId && one.dimId === other.dimId;
  return isOfSame && one.collectionId === other.collectionId;
}

/** A widget needs at least one group-by besides the second dimension. */
export function refuseWithoutGroupBy(widget: DataWidget, parameter: Fields): DataWidget {
  const isEmptied = toList(parameter.downLevels)
    .map(toFields)
    .some(({ groupBys }) => Array.isArray(groupBys) && groupBys.map(toFields).every(isCrossBy));
  return isEmptied ? { ...widget, failure: "A widget needs at least one group." } : widget;
}

function isCrossBy({ drillOrder, newOrder }: Fields): boolean {
  return (newOrder ?? drillOrder) === CROSS_BY_POSITION;
}
