import type { Dimension } from "../../company/dimensions.ts";
import { formatBriefly } from "../../company/measures.ts";
import { calculateMeasure } from "../../company/query.ts";
import { listStoreLocations, type StoreLocation } from "../../company/storeLocations.ts";
import { encodeSteps, GROWTH_STEPS, SIZE_STEPS, STORE_COLOR } from "../../maps/legendSteps.ts";
import { getEarlierDateLabel } from "../dates/dateLabels.ts";
import { formatDimensionIds } from "../drills/selections.ts";
import { calculateChange } from "../grids/columns.ts";
import { listMembersWithFigures, type MemberRow, type WidgetView } from "../WidgetView.ts";

/** The margin around the stores on the map, in degrees. */
const MARGIN = 1.5;

/** Returns map layers with the widget's regions and stores, and the legend. */
export function makeGeoData(view: WidgetView) {
  const { region, store } = view.company.dimensions;
  const { range, rangeBefore } = view;
  const regions = listMembersWithFigures(view, region, [range, rangeBefore]);
  const stores = listMembersWithFigures(view, store, [range]);
  const { labels, steps } = findStoreSteps(view, stores);
  const shown = listStoreLocations(view.company).filter((place) => steps.has(place.store.hostCode));
  const bbox = findBounds(shown);
  const index = { land: 0, regions: 1, outlets: 2, stores: 3 };
  return {
    renderLayers: [
      describeLayer(view, { index: index.land, layers: "land" }),
      describeLayer(view, {
        index: index.regions,
        layers: "regionFigures",
        dimension: region,
        bbox,
        steps: findRegionSteps(view, regions),
      }),
      // Servers may send layers that are not in use. Clients must ignore the area of this one, which is half
      // of the world.
      { index: index.outlets, layerType: "marker", geoInfo: { bbox: [80, -170, -80, 170] } },
      describeLayer(view, {
        index: index.stores,
        layers: "storeFigures",
        dimension: store,
        bbox,
        steps,
      }),
    ],
    legend: {
      polygonLegend: describeRegionLegend(view, index.regions),
      markerLegends: [describeStoreLegend(view, index.stores, labels)],
    },
  };
}

interface Layer {
  readonly index: number;
  /** The name of the layer in the map service. */
  readonly layers: string;
  /** The dimension whose members the layer shows. */
  readonly dimension?: Dimension;
  readonly steps?: ReadonlyMap<string, number>;
  readonly bbox?: readonly number[] | undefined;
}

function describeLayer({ mapService }: WidgetView, layer: Layer) {
  const { bbox, dimension, index, layers, steps } = layer;
  const layerType = layers === "storeFigures" ? "marker" : "polygon";
  return {
    index,
    layerType,
    keyDim: dimension ? formatDimensionIds(dimension) : "",
    geoInfo: {
      wmsUrl: mapService,
      layerType,
      ...(bbox && { bbox }),
      parameterInfo: {
        layers,
        format: "image/svg+xml",
        transparent: index > 0,
        version: "1.1.1",
        crs: "EPSG:4326",
        ...(steps && { viewparams: encodeSteps(steps) }),
        ...(dimension && {
          viewParameters: {
            dataTable: `${dimension.name.toLowerCase()}_figures`,
            geoServerTable: dimension.name.toLowerCase(),
            geoServerTableColumn: "host_code",
          },
        }),
      },
    },
  };
}

function findBounds(locations: readonly StoreLocation[]): readonly number[] | undefined {
  if (locations.length === 0) return undefined;
  const latitudes = locations.map(({ latitude }) => latitude);
  const longitudes = locations.map(({ longitude }) => longitude);
  return [
    Math.max(...latitudes) + MARGIN,
    Math.min(...longitudes) - MARGIN,
    Math.min(...latitudes) - MARGIN,
    Math.max(...longitudes) + MARGIN,
  ];
}

/** Returns the step of each region in the legend, by its change since last year. */
function findRegionSteps({ measures: [measure] }: WidgetView, rows: readonly MemberRow[]) {
  return new Map(
    rows.map(({ member, row }) => {
      const [now, before] = [calculateMeasure(row, measure), calculateMeasure(row, measure, 1)];
      const changed = calculateChange(now, before, measure.unit === "percent");
      return [member.hostCode, GROWTH_STEPS.findIndex(({ below }) => changed < below)];
    }),
  );
}

/** Divides the stores into equal steps, up to the largest figure. */
function findStoreSteps({ measures: [measure] }: WidgetView, rows: readonly MemberRow[]) {
  const values = rows.map(({ row }) => calculateMeasure(row, measure));
  const stepSize = Math.max(...values, 0) / SIZE_STEPS.length;
  const steps = rows.map(({ member }, position): [string, number] => {
    const step = Math.floor((values[position] ?? 0) / stepSize) || 0;
    return [member.hostCode, Math.min(Math.max(step, 0), SIZE_STEPS.length - 1)];
  });
  const labels = SIZE_STEPS.map((_, step) => {
    const least = formatBriefly(stepSize * step, measure);
    return step === 0 ? `Below ${formatBriefly(stepSize, measure)}` : `${least} and more`;
  });
  return { steps: new Map(steps), labels };
}

function describeRegionLegend(view: WidgetView, layerIndex: number) {
  const {
    company,
    measures: [measure],
  } = view;
  return {
    layerType: "polygon",
    layerIndex,
    name: company.dimensions.region.name,
    tooltip: `By colour: the change against ${getEarlierDateLabel(view)}`,
    keys: [
      {
        editable: false,
        styleType: "color",
        type: "verticalBuckets",
        name: `${measure.name}, change`,
        buckets: GROWTH_STEPS.map(({ color, label }) => ({
          shape: "square",
          color,
          size: 14,
          label,
          tooltip: label,
        })),
      },
    ],
  };
}

function describeStoreLegend(
  { company, measures: [measure] }: WidgetView,
  layerIndex: number,
  labels: readonly string[],
) {
  return {
    layerType: "marker",
    layerIndex,
    name: company.dimensions.store.name,
    tooltip: "By size: the figures of each store",
    keys: [
      {
        editable: false,
        styleType: "size",
        type: "verticalBuckets",
        name: measure.name,
        buckets: labels.map((label, step) => ({
          shape: "circle",
          color: STORE_COLOR,
          size: SIZE_STEPS[step],
          label,
          tooltip: label,
        })),
      },
    ],
  };
}
