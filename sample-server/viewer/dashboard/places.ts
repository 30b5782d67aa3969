import type { DashboardContent } from "../../dashboards/DashboardContent.ts";
import { BREAKPOINTS, type GridArea } from "../../dashboards/layouts.ts";
import type { TabWidget, WidgetDefinition } from "../../widgets/definition.ts";
import { type Fields, toFields, toList } from "../../widgets/json.ts";
import { isDataWidget } from "../../widgets/WidgetAnswer.ts";
import { isTabGroup } from "./tabs.ts";

const DESKTOP = "desktop";

/** The web viewer has the same grid for all screen widths. */
export const GRID = {
  ...BREAKPOINTS.find(({ name }) => name === DESKTOP),
  breakpoint: 0,
  maxWidth: 0,
};

/** In columns and rows, by the ids of the widgets. */
export type Places = ReadonlyMap<number, GridArea>;

const COLUMNS = GRID.cols ?? 12;
const CHARTS_IN_ROW = 3;
const CHART_HEIGHT = 4;
const CHART = { width: COLUMNS / CHARTS_IN_ROW, height: CHART_HEIGHT };
const GRID_HEIGHTS = { least: 3, most: 8 };

/* The height of a row in a data grid, in pixels. */
const GRID_ROW = 24;
/** The height of a data grid's title, headers and totals. */
const AROUND_ROWS = 150;
const ROW_OF_PAGE = 68;

/**
 * Returns the position of each widget: where a user has moved it, where the dashboard places it, or in its
 * row.
 */
export function placeWidgets({ widgets }: DashboardContent, moved: Places, inRows: Places) {
  const find = (widget: WidgetDefinition): GridArea =>
    moved.get(widget.id) ??
    findOwnPlace(widget) ??
    fillTab(widget) ??
    inRows.get(widget.id) ?? { x: 0, y: 0, ...CHART };
  /** A single widget fills its tab. The names of the tabs take one row. */
  const fillTab = ({ id }: WidgetDefinition): GridArea | undefined => {
    const isFilled = ({ tabs }: TabWidget) =>
      tabs.some(({ widgets: ids }) => ids.length === 1 && ids[0] === id);
    const group = widgets.filter(isTabGroup).find(isFilled);
    return group && { x: 0, y: 0, width: COLUMNS, height: Math.max(find(group).height - 1, 1) };
  };
  return new Map(
    widgets.map((widget) => {
      const { x, y, width, height } = find(widget);
      return [widget.id, { breakpointName: DESKTOP, position: { x, y }, size: { width, height } }];
    }),
  );
}

/** Returns the first position, row by row, where a new widget covers no other. */
export function findRoom(
  taken: readonly GridArea[],
  size: Pick<GridArea, "width" | "height">,
): GridArea {
  const isFree = ({ x, y, width, height }: GridArea) =>
    taken.every(
      (other) =>
        x >= other.x + other.width ||
        y >= other.y + other.height ||
        other.x >= x + width ||
        other.y >= y + height,
    );
  const bottom = Math.max(0, ...taken.map(({ y, height }) => y + height));
  for (let y = 0; y < bottom; y += 1) {
    for (let x = 0; x <= COLUMNS - size.width; x += 1) {
      if (isFree({ x, y, ...size })) return { x, y, ...size };
    }
  }
  return { x: 0, y: bottom, ...size };
}

function findOwnPlace({ properties = {} }: WidgetDefinition): GridArea | undefined {
  const layouts = toList(properties.layoutConfig).map(toFields);
  const found = layouts.find(({ breakpointName }) => breakpointName === DESKTOP);
  return found && readPlace({ ...toFields(found.position), ...toFields(found.size) });
}

/** Rounds to whole columns and rows. */
export function readPlace({ x, y, width, height }: Fields): GridArea {
  const whole = (value: unknown, least: number) => Math.max(Math.round(Number(value)) || 0, least);
  return { x: whole(x, 0), y: whole(y, 0), width: whole(width, 1), height: whole(height, 1) };
}

/**
 * Arranges the widgets of dashboards with fixed slots: first a row of charts, then the grids, and then all
 * other charts. Each row has the full width.
 */
export function arrangeInRows(
  { widgets, slots }: DashboardContent,
  countRows: (gridId: number) => number,
): Places {
  const turnOf = ({ id }: WidgetDefinition) => Math.max(...slots.map((slot) => slot.indexOf(id)));
  const inTurn = widgets.toSorted((one, other) => turnOf(one) - turnOf(other));
  const charts = inTurn.filter((widget) => !isGrid(widget));
  const rows = [
    charts.slice(0, CHARTS_IN_ROW),
    ...inTurn.filter(isGrid).map((grid) => [grid]),
    ...spread(charts.slice(CHARTS_IN_ROW)),
  ];
  const places = new Map<number, GridArea>();
  let y = 0;
  for (const row of rows) {
    const [first] = row;
    if (!first) continue;
    const height = isGrid(first) ? heightOfGrid(countRows(first.id)) : CHART_HEIGHT;
    const width = COLUMNS / row.length;
    for (const [index, { id }] of row.entries()) {
      places.set(id, { x: index * width, y, width, height });
    }
    y += height;
  }
  return places;
}

/** Distributes charts evenly among as few rows as possible. */
function spread(charts: readonly WidgetDefinition[]): readonly (readonly WidgetDefinition[])[] {
  const count = Math.ceil(charts.length / CHARTS_IN_ROW);
  const startOf = (row: number) => Math.ceil((row * charts.length) / count);
  return Array.from({ length: count }, (_, row) => charts.slice(startOf(row), startOf(row + 1)));
}

function heightOfGrid(rows: number): number {
  const needed = Math.ceil((AROUND_ROWS + rows * GRID_ROW) / ROW_OF_PAGE);
  return Math.min(Math.max(needed, GRID_HEIGHTS.least), GRID_HEIGHTS.most);
}

function isGrid(widget: WidgetDefinition): boolean {
  return isDataWidget(widget) && widget.mode === "grid";
}
