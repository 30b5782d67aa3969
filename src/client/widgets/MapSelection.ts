/** In degrees. GeoJSON has the longitude first. */
export type GeoPosition = [longitude: number, latitude: number];

/** The area of a map that the user has marked, as GeoJSON. */
export interface MapSelection {
  type: "FeatureCollection";
  features: {
    type: "Feature";
    properties: Record<string, never>;
    geometry: { type: "Polygon"; coordinates: GeoPosition[][] };
  }[];
  crs: { type: "name"; properties: { name: string } };
}

/** The position of the area on the screen, and the height of the map. */
export interface MapAnchor {
  readonly x: number;
  readonly y: number;
  readonly mapHeight: number;
}
