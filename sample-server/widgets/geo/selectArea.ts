import type { Dimension } from "../../company/dimensions.ts";
import { listPlaces } from "../../company/places.ts";
import type { Filter } from "../../company/query.ts";
import { contains, type Point } from "../../maps/geometry.ts";
import { LAND } from "../../maps/land.ts";
import { findMembers, toKeyText } from "../drills/selections.ts";
import { type Fields, parse, toFields, toList } from "../json.ts";
import { listMembers, type WidgetView } from "../view.ts";

/** A fingertip covers so many times the width of the square that clients send for a tap. */
const FINGER = 7;

/** Tells what lies in an area that was marked on the map of a widget. */
export function describeArea(view: WidgetView, fields: Readonly<Record<string, string>>): Fields {
  const tables = toList(parse(fields.byTables)).map(toFields);
  const { region, store } = view.company.dimensions;
  const known: readonly Dimension[] = [region, store];
  const asked = known.filter((dimension) =>
    tables.some(({ keyDim }) => keyDim === toKeyText(dimension)),
  );
  return {
    filters: asked.map((dimension) => {
      const members = findMembers({ dimension, hostCodes: selectArea(view, dimension, fields) });
      const { keyId, dimId = -1, name } = dimension;
      return {
        name,
        keyId,
        dimId,
        memberCount: members.length,
        members: members.map((member) => ({ name: member.name })),
        isDrillable: members.length > 0 && isDrillable(view, dimension),
        isShowable: false,
        isPolygonBy: dimension === region,
      };
    }),
  };
}

/** Below the stores there is nothing that a map could show. */
function isDrillable({ drill }: WidgetView, dimension: Dimension): boolean {
  return drill.levels.slice(0, -1).includes(dimension);
}

/** The members of one of the layers in the area, as far as the map shows them. */
function selectArea(
  view: WidgetView,
  dimension: Dimension,
  { featureCollection }: Readonly<Record<string, string>>,
): string[] {
  const area = readArea(featureCollection);
  const { region } = view.company.dimensions;
  const find = dimension === region ? findRegions : findStores;
  const found = find(view, area);
  return listMembers(view, dimension, [view.range]).flatMap(({ member: { hostCode } }) =>
    found.has(hostCode) ? [hostCode] : [],
  );
}

/** The corners of the one polygon that clients send, to the east and to the north. */
function readArea(featureCollection: string | undefined): readonly Point[] {
  const [feature] = toList(toFields(parse(featureCollection)).features);
  const [ring] = toList(toFields(toFields(feature).geometry).coordinates);
  return toList(ring).map((corner) => {
    const [x, y] = toList(corner);
    return [Number(x), Number(y)];
  });
}

/** Those that have a corner in the area, or the area one in them. */
function findRegions({ company }: WidgetView, area: readonly Point[]): ReadonlySet<string> {
  const { members } = company.dimensions.region;
  const isMet = (land: readonly Point[]) =>
    area.some((corner) => contains(land, corner)) || land.some((corner) => contains(area, corner));
  const met = members.filter(({ name }) =>
    LAND.some(({ region, areas }) => region === name && areas.some(isMet)),
  );
  return new Set(met.map(({ hostCode }) => hostCode));
}

function findStores({ company }: WidgetView, area: readonly Point[]): ReadonlySet<string> {
  const reached = isTap(area) ? area.map((corner) => reach(area, corner)) : area;
  const found = listPlaces(company).filter(({ latitude, longitude }) =>
    contains(reached, [longitude, latitude]),
  );
  return new Set(found.map(({ store }) => store.hostCode));
}

/** A finger draws no rectangles. */
function isTap(area: readonly Point[]): boolean {
  return [0, 1].every((axis) => new Set(area.map((corner) => corner[axis])).size === 2);
}

function reach(area: readonly Point[], [x, y]: Point): Point {
  const middle = (axis: 0 | 1) => {
    const values = area.map((corner) => corner[axis]);
    return (Math.min(...values) + Math.max(...values)) / 2;
  };
  const [middleX, middleY] = [middle(0), middle(1)];
  return [middleX + (x - middleX) * FINGER, middleY + (y - middleY) * FINGER];
}

/** What a filter or a drill by the area selects; nothing if the request asks for neither. */
export function readAreaFilter(
  view: WidgetView,
  fields: Readonly<Record<string, string>>,
): Filter | undefined {
  const { region, store } = view.company.dimensions;
  const dimension = [region, store].find((each) => toKeyText(each) === fields.filterKeyDimension);
  return dimension && { dimension, hostCodes: selectArea(view, dimension, fields) };
}
