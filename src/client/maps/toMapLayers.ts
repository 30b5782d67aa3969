import L from "leaflet";
import { isObject } from "../../shared/core/json.ts";
import type { MapCorners, MapLayerConfig } from "./MapLayerConfig.ts";

/** A layer of the map engine that also tells which of the server's layers it shows. */
export interface MapLayer extends L.TileLayer.WMS {
  geoInfo: {
    readonly layerType: string | undefined;
    readonly layerIndex: number | undefined;
    readonly bbox?: MapCorners;
  };
}

/**
 * Converts the server's layers for the map engine. Those without a map service can't be drawn, and are left
 * out.
 */
export function toMapLayers(configs: readonly MapLayerConfig[]): readonly MapLayer[] {
  return configs.flatMap(({ geoInfo = {}, index, layerType }) => {
    const { bbox, parameterInfo = {}, wmsUrl } = geoInfo;
    if (!wmsUrl) return [];
    // The engine adds these parameters to the address of each image. An address can contain lists, but no
    // objects.
    const parameters = Object.entries(parameterInfo).filter(
      ([, value]) => value !== null && !isObject(value),
    );
    const layer = L.tileLayer.wms(wmsUrl, {
      ...Object.fromEntries(parameters),
      // The server sends the name of a coordinate system, but the engine expects an object. Without one, it
      // uses that of the map.
      crs: undefined,
      ...(layerType === "marker" && { pane: "markerPane" }),
    });
    const layerInfo = { layerType, layerIndex: index, ...(bbox && { bbox }) };
    return [Object.assign(layer, { geoInfo: layerInfo })];
  });
}

/** Returns the area that all layers cover together. Layers without a known area are left out. */
export function boundsOf(layers: readonly MapLayer[]): L.LatLngBounds | undefined {
  const corners = layers.flatMap(({ geoInfo: { bbox } }): L.LatLngTuple[] =>
    bbox
      ? [
          [bbox[0], bbox[1]],
          [bbox[2], bbox[3]],
        ]
      : [],
  );
  return corners.length > 0 ? L.latLngBounds(corners) : undefined;
}
