import type { Dimension } from "../../company/dimensions.ts";
import { listPlaces } from "../../company/places.ts";
import type { Filter } from "../../company/query.ts";
import { contains, type Point } from "../../maps/geometry.ts";
import { LAND } from "../../maps/land.ts";
import { findMembers, toKeyText } from "../drills/selections.ts";
import { type Fields, parse, toFields, toList } from "../json.ts";
import { listMembers, type WidgetView } from "../view.ts";

/** Clients send a small square for a tap. A fingertip is this many times as wide. */
const FINGER = 7;

/** Describes the regions and stores in an area that the user has selected on a map. */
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

/** Whether the user can drill into these members. A map can't show anything below the stores. */
function isDrillable({ drill }: WidgetView, dimension: Dimension): boolean {
  return drill.levels.slice(0, -1).includes(dimension);
}

/** Returns the members of a dimension that are in the area and visible on the map. */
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

/** Returns the corners of the polygon that the client has sent. */
function readArea(featureCollection: string | undefined): readonly Point[] {
  const [feature] = toList(toFields(parse(featureCollection)).features);
  const [ring] = toList(toFields(toFields(feature).geometry).coordinates);
  return toList(ring).map((corner) => {
    const [x, y] = toList(corner);
    return [Number(x), Number(y)];
  });
}

/** Finds the regions with a corner in the area, and those that contain a corner of the area. */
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

/**
 * Whether the area is an exact rectangle, which clients send for a tap. Areas drawn with a finger never are.
 */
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

/**
 * Returns the members of the area by which the user filters, or into which the user drills. Undefined if the
 * request does neither.
 */
export function readAreaFilter(
  view: WidgetView,
  fields: Readonly<Record<string, string>>,
): Filter | undefined {
  const { region, store } = view.company.dimensions;
  const dimension = [region, store].find((each) => toKeyText(each) === fields.filterKeyDimension);
  return dimension && { dimension, hostCodes: selectArea(view, dimension, fields) };
}
