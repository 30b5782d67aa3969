/** In degrees. GeoJSON has the longitude first. */
export type Corner = [longitude: number, latitude: number];

/** The area of a map that the user has marked, as GeoJSON. */
export interface MapSelection {
  type: "FeatureCollection";
  features: {
    type: "Feature";
    properties: Record<string, never>;
    geometry: { type: "Polygon"; coordinates: Corner[][] };
  }[];
  crs: { type: "name"; properties: { name: string } };
}

/** The position of the area on the screen, and the height of the map. */
export interface MarkedPlace {
  readonly x: number;
  readonly y: number;
  readonly mapHeight: number;
}
