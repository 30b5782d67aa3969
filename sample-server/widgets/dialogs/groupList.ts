import { listDimensions, listGroups } from "../../company/company.ts";
import type { Dimension } from "../../company/dimensions.ts";
import type { DataWidget } from "../definition.ts";
import { describeDimension } from "../drills/selections.ts";
import { type Fields, parse, toFields, toList } from "../json.ts";
import { lookAt, type WidgetView } from "../view.ts";
import { CROSS_BY, canGroupBy } from "./groups.ts";

/**
 * Returns the group-bys of a widget, in the format that clients get and send back. Dimensions into whose
 * members the user has drilled are no longer in the drill order.
 */
export function describeGroups(view: WidgetView) {
  const { crossBy, drill } = view;
  const levels = drill.levels.filter((dimension) => dimension !== crossBy);
  const above = drill.order.filter(
    (dimension) => dimension !== crossBy && !levels.includes(dimension),
  );
  return [
    ...above.map((dimension) => describeGroup(view, dimension, 0)),
    ...levels.map((dimension, index) => describeGroup(view, dimension, index + 1)),
    ...(crossBy ? [describeGroup(view, crossBy, CROSS_BY)] : []),
  ].map((group, index) => ({ ...group, index }));
}

function describeGroup(view: WidgetView, dimension: Dimension, drillOrder: number) {
  return {
    ...describeDimension(view.company, dimension),
    drillOrder,
    isFirstBy: drillOrder === 1,
    isCrossBy: drillOrder === CROSS_BY,
    isExpanded: view.drill.expanded.includes(dimension),
    isFiltered: view.filters.some((filter) => filter.dimension === dimension),
  };
}

/**
 * Returns a preview of the changed group-bys and, if requested, all group-bys that the cube offers. The
 * widget itself doesn't change.
 */
export function previewGroups(view: WidgetView, fields: Readonly<Record<string, string>>): Fields {
  const { parameter, widget } = view;
  const cubeId = Number(fields.cubeId || view.drill.cubeId);
  const groupBys = parse(fields.groupBys || undefined) ?? describeGroups(view);
  const downLevels = [...toList(parameter.downLevels), { groupBys, cubeId }];
  const preview = lookAt(widget, { ...parameter, downLevels }, view);
  const selectedBys = describeGroups(preview);
  if (fields.includeAvailableBys !== "true") return { selectedBys };
  return { selectedBys, availableBys: listAvailable(preview, selectedBys) };
}

function listAvailable(view: WidgetView, selected: ReturnType<typeof describeGroups>) {
  return listDimensions(view.company)
    .filter((dimension) => canGroupBy(view.drill.cubeId, dimension))
    .flatMap((dimension) => [dimension, ...listGroups(view.company, dimension)])
    .map((dimension, index) => {
      const group = describeGroup(view, dimension, 0);
      const found = selected.find((other) => isSame(group, other));
      return { ...group, ...found, index, isChecked: !!found };
    });
}

type Group = Omit<ReturnType<typeof describeGroup>, "index">;

function isSame(one: Group, other: Group): boolean {
  const isOfSame = one.keyId === other.keyId && one.dimId === other.dimId;
  return isOfSame && one.collectionId === other.collectionId;
}

/** A widget needs at least one group-by besides the second dimension. */
export function checkGroups(widget: DataWidget, parameter: Fields): DataWidget {
  const isEmptied = toList(parameter.downLevels)
    .map(toFields)
    .some(({ groupBys }) => Array.isArray(groupBys) && groupBys.map(toFields).every(isCrossBy));
  return isEmptied ? { ...widget, failure: "A widget needs at least one group." } : widget;
}

function isCrossBy({ drillOrder, newOrder }: Fields): boolean {
  return (newOrder ?? drillOrder) === CROSS_BY;
}
