/** To the east and to the north, in degrees: the order in which selections name them. */
export type Corner = [longitude: number, latitude: number];

/** The part of a map that a user has marked, as GeoJSON. */
export interface MapSelection {
  type: "FeatureCollection";
  features: {
    type: "Feature";
    properties: Record<string, never>;
    geometry: { type: "Polygon"; coordinates: Corner[][] };
  }[];
  crs: { type: "name"; properties: { name: string } };
}

/** Where on the screen it lies, and how high the map around it is. */
export interface MarkedPlace {
  readonly x: number;
  readonly y: number;
  readonly mapHeight: number;
}
