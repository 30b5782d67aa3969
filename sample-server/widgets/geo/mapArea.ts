import type { Dimension } from "../../company/dimensions.ts";
import type { Filter } from "../../company/query.ts";
import { listStoreLocations } from "../../company/storeLocations.ts";
import { isPointInArea, type Point } from "../../maps/geometry.ts";
import { LAND } from "../../maps/land.ts";
import { findFilterMembers, formatDimensionIds } from "../drills/selections.ts";
import { type Fields, parseJson, toFields, toList } from "../json.ts";
import { listMembersWithFigures, type WidgetView } from "../WidgetView.ts";

/** Clients send a small square for a tap. A fingertip is this many times as wide. */
const FINGER_FACTOR = 7;

/** Describes the regions and stores in an area that the user has selected on a map. */
export function describeMembersInArea(
  view: WidgetView,
  fields: Readonly<Record<string, string>>,
): Fields {
  const tables = toList(parseJson(fields.byTables)).map(toFields);
  const { region, store } = view.company.dimensions;
  const mapDimensions: readonly Dimension[] = [region, store];
  const requested = mapDimensions.filter((dimension) =>
    tables.some(({ keyDim }) => keyDim === formatDimensionIds(dimension)),
  );
  return {
    filters: requested.map((dimension) => {
      const members = findFilterMembers({
        dimension,
        hostCodes: listMembersInArea(view, dimension, fields),
      });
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
function listMembersInArea(
  view: WidgetView,
  dimension: Dimension,
  { featureCollection }: Readonly<Record<string, string>>,
): string[] {
  const area = readArea(featureCollection);
  const { region } = view.company.dimensions;
  const find = dimension === region ? findRegions : findStores;
  const found = find(view, area);
  return listMembersWithFigures(view, dimension, [view.range]).flatMap(
    ({ member: { hostCode } }) => (found.has(hostCode) ? [hostCode] : []),
  );
}

/** Returns the corners of the polygon that the client has sent. */
function readArea(featureCollection: string | undefined): readonly Point[] {
  const [feature] = toList(toFields(parseJson(featureCollection)).features);
  const [ring] = toList(toFields(toFields(feature).geometry).coordinates);
  return toList(ring).map((corner) => {
    const [x, y] = toList(corner);
    return [Number(x), Number(y)];
  });
}

/** Finds the regions with a corner in the area, and those that contain a corner of the area. */
function findRegions({ company }: WidgetView, area: readonly Point[]): ReadonlySet<string> {
  const { members } = company.dimensions.region;
  const isInArea = (land: readonly Point[]) =>
    area.some((corner) => isPointInArea(land, corner)) ||
    land.some((corner) => isPointInArea(area, corner));
  const regions = members.filter(({ name }) =>
    LAND.some(({ region, areas }) => region === name && areas.some(isInArea)),
  );
  return new Set(regions.map(({ hostCode }) => hostCode));
}

function findStores({ company }: WidgetView, area: readonly Point[]): ReadonlySet<string> {
  const fingerArea = isTap(area) ? area.map((corner) => enlargeToFinger(area, corner)) : area;
  const found = listStoreLocations(company).filter(({ latitude, longitude }) =>
    isPointInArea(fingerArea, [longitude, latitude]),
  );
  return new Set(found.map(({ store }) => store.hostCode));
}

/**
 * Whether the area is an exact rectangle, which clients send for a tap. Areas drawn with a finger never are.
 */
function isTap(area: readonly Point[]): boolean {
  return [0, 1].every((axis) => new Set(area.map((corner) => corner[axis])).size === 2);
}

function enlargeToFinger(area: readonly Point[], [x, y]: Point): Point {
  const middle = (axis: 0 | 1) => {
    const values = area.map((corner) => corner[axis]);
    return (Math.min(...values) + Math.max(...values)) / 2;
  };
  const [middleX, middleY] = [middle(0), middle(1)];
  return [middleX + (x - middleX) * FINGER_FACTOR, middleY + (y - middleY) * FINGER_FACTOR];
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
  const dimension = [region, store].find(
    (each) => formatDimensionIds(each) === fields.filterKeyDimension,
  );
  return dimension && { dimension, hostCodes: listMembersInArea(view, dimension, fields) };
}
