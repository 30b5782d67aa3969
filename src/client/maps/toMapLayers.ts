import L from "leaflet";
import { isObject } from "../../shared/core/json.ts";
import type { MapLayerConfig } from "./MapLayerConfig.ts";

/**
 * Converts the server's layers for the map engine. Those without a map service can't be drawn, and are left
 * out.
 */
export function toMapLayers(configs: readonly MapLayerConfig[]): readonly L.TileLayer.WMS[] {
  return configs.flatMap(({ geoInfo = {}, layerType }) => {
    const { parameterInfo = {}, wmsUrl } = geoInfo;
    if (!wmsUrl) return [];
    // The engine adds these parameters to the address of each image. An address can contain lists, but no
    // objects.
    const parameters = Object.entries(parameterInfo).filter(
      ([, value]) => value !== null && !isObject(value),
    );
    return L.tileLayer.wms(wmsUrl, {
      ...Object.fromEntries(parameters),
      // The server sends the name of a coordinate system, but the engine expects an object. Without one, it
      // uses that of the map.
      crs: undefined,
      ...(layerType === "marker" && { pane: "markerPane" }),
    });
  });
}

/** Returns the area that all drawn layers cover together. Those without a known area are left out. */
export function boundsOf(configs: readonly MapLayerConfig[]): L.LatLngBounds | undefined {
  const corners = configs.flatMap(({ geoInfo: { bbox, wmsUrl } = {} }): L.LatLngTuple[] =>
    bbox && wmsUrl
      ? [
          [bbox[0], bbox[1]],
          [bbox[2], bbox[3]],
        ]
      : [],
  );
  return corners.length > 0 ? L.latLngBounds(corners) : undefined;
}
