import type { JsonObject } from "../../shared/core/json.ts";
import {
  readJsonObject,
  readList,
  readNumber,
  readObject,
  readText,
} from "../../shared/core/readers.ts";

/** Two opposite corners, each as latitude and longitude. */
type MapCorners = readonly [number, number, number, number];

/** One layer of a map, as the server describes it. */
export interface MapLayerConfig {
  /** With "marker", the layer is above all layers that show areas. */
  readonly layerType?: string;
  /** The key and dimension of the members on the layer. Without it, none of them can be selected. */
  readonly keyDim?: string;
  readonly geoInfo?: {
    /** The address of the map service that draws the layer. */
    readonly wmsUrl?: string;
    readonly bbox?: MapCorners;
    readonly layerType?: string;
    /**
     * The parameters of requests to the map service. Only `viewParameters` isn't sent: it names the tables
     * with the layer's data.
     */
    readonly parameterInfo?: JsonObject;
  };
}

export const readMapLayers = readList(
  readObject<MapLayerConfig>({
    layerType: readText,
    keyDim: readText,
    geoInfo: readObject<NonNullable<MapLayerConfig["geoInfo"]>>({
      wmsUrl: readText,
      bbox: readCorners,
      layerType: readText,
      parameterInfo: readJsonObject,
    }),
  }),
);

function readCorners(data: unknown): MapCorners | undefined {
  const corners = readList(readNumber)(data) ?? [];
  const [north, east, south, west] = corners;
  if (corners.length !== 4) return undefined;
  return [north ?? 0, east ?? 0, south ?? 0, west ?? 0];
}
