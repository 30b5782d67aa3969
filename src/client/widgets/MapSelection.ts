/** In degrees. As in GeoJSON, the longitude comes first. */
export type GeoPosition = [longitude: number, latitude: number];

/** The area that the user has marked on a map, as GeoJSON. */
export interface MapSelection {
  type: "FeatureCollection";
  features: {
    type: "Feature";
    properties: Record<string, never>;
    geometry: { type: "Polygon"; coordinates: GeoPosition[][] };
  }[];
  crs: { type: "name"; properties: { name: string } };
}

/** The position of the area on the page, and the height of the map, in pixels. */
export interface MapAnchor {
  readonly x: number;
  readonly y: number;
  readonly mapHeight: number;
}
