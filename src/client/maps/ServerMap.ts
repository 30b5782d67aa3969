import L from "leaflet";
import type { Texts } from "../../shared/text/texts.ts";
import type { MapLayerConfig } from "./MapLayerConfig.ts";
import { boundsOf, toMapLayers } from "./toMapLayers.ts";

const RESIZE_MS = 300;
/**
 * The largest zoom level that the map chooses itself. Otherwise, a single location would be shown without its
 * surroundings.
 */
const MAX_AUTOMATIC_ZOOM = 13;
/** On a bad connection, single images may fail. They are requested again after each of these pauses. */
const RETRY_DELAYS_MS = [1000, 10_000];
/** The width at the left of the map that its buttons cover. */
const BUTTONS_PX = 54;
/** After a pause of this length, a movement of the wheel counts as a new one. */
const WHEEL_PAUSE_MS = 200;
/** The distance that a wheel must move for each further zoom step. */
const ZOOM_STEP_PX = 100;

interface FitOptions {
  readonly maxZoom: number;
  readonly marginPx?: number;
  /** Returns the width that is covered at the right of the map, for example by a legend. */
  readonly measureCoveredRightPx?: () => number;
}

interface MapButton {
  /**
   * The SVG markup of the icon. It must come from a file of this project, because it is inserted without a
   * check.
   */
  readonly icon: string;
  /** The name of the button for screen readers. */
  readonly label: string;
  readonly className?: string;
  readonly onPress: () => void;
}

/**
 * A map with the server's layers, in an element of the page. To show anything else on it, add that to
 * `engine`.
 */
export class ServerMap {
  readonly engine: L.Map;
  readonly #layers: L.LayerGroup;
  readonly #resizing: ResizeObserver;
  /** Called with true if a layer is empty because none of its images can be loaded, otherwise with false. */
  onMissingImages: (isBlank: boolean) => void = () => undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Shows the same area after the size of the map has changed. */
  #repeatFit: (() => void) | undefined;
  /** The user has moved the map away from the area that it was meant to show. */
  isMovedByUser = false;

  constructor(
    element: HTMLElement,
    texts: Texts,
    options: Pick<L.MapOptions, "center" | "zoom" | "minZoom">,
  ) {
    const shouldZoom = createWheelFilter();
    const filterGesture = (event: TouchEvent | WheelEvent) => {
      if (isPageScroll(event, element)) event.stopPropagation();
      else if ("deltaY" in event && !shouldZoom(event)) L.DomEvent.stop(event);
    };
    element.addEventListener("touchstart", filterGesture, { capture: true, passive: true });
    element.addEventListener("wheel", filterGesture, { capture: true, passive: false });
    this.engine = L.map(element, {
      crs: L.CRS.EPSG4326,
      worldCopyJump: true,
      attributionControl: false,
      // While new images fade in, those of another zoom level could remain visible through the upper layers.
      fadeAnimation: false,
      // The default buttons have English names, so others are added below.
      zoomControl: false,
      ...options,
    });
    L.control.zoom({ zoomInTitle: texts.ZOOM_IN, zoomOutTitle: texts.ZOOM_OUT }).addTo(this.engine);
    this.#layers = L.layerGroup().addTo(this.engine);
    this.#resizing = new ResizeObserver(() => {
      clearTimeout(this.#timer);
      this.#timer = setTimeout(() => {
        // Ignore a hidden map, which has no size. It still shows the same area when it is visible again.
        if (element.clientWidth === 0) return;
        this.engine.invalidateSize();
        if (!this.isMovedByUser) this.#repeatFit?.();
      }, RESIZE_MS);
    });
    this.engine.on("movestart", () => {
      this.isMovedByUser = true;
    });
    this.#resizing.observe(element);
  }

  /** Replaces all layers, and shows the whole area that the new ones cover. */
  showLayers(configs: readonly MapLayerConfig[], measureCoveredRightPx?: () => number): void {
    const layers = toMapLayers(configs);
    this.#layers.clearLayers();
    const bounds = boundsOf(configs);
    if (bounds)
      this.fitToArea(bounds, {
        maxZoom: MAX_AUTOMATIC_ZOOM,
        ...(measureCoveredRightPx && { measureCoveredRightPx }),
      });
    this.onMissingImages(false);
    /**
     * For each layer, whether any of its images has loaded. Layers that are still waiting for their first
     * image are missing.
     */
    const loadedLayers = new Map<L.Layer, boolean>();
    const recordTile = (layer: L.Layer, hasLoaded: boolean) => {
      loadedLayers.set(layer, hasLoaded);
      // Report even a single empty layer. If only the layer with the figures were missing, users would not
      // notice.
      this.onMissingImages([...loadedLayers.values()].includes(false));
    };
    for (const layer of layers) {
      layer.on("tileload", () => recordTile(layer, true));
      layer.on("tileerror", () => recordTile(layer, loadedLayers.get(layer) ?? false));
      retryFailedTiles(layer);
      this.#layers.addLayer(layer);
    }
  }

  /**
   * Zooms the map so that the whole area is visible. The area is beside the map's buttons, unless the map
   * would have to zoom out further for this.
   */
  fitToArea(bounds: L.LatLngBounds, options: FitOptions): void {
    const { maxZoom, marginPx = 0, measureCoveredRightPx } = options;
    const rightPx = measureCoveredRightPx?.() ?? 0;
    const { engine } = this;
    const findZoom = (leftPx: number) => {
      const covered = L.point(leftPx + marginPx + rightPx, 2 * marginPx);
      return Math.min(engine.getBoundsZoom(bounds, false, covered), maxZoom);
    };
    const fitsBesideButtons = findZoom(BUTTONS_PX + marginPx) === findZoom(marginPx);
    engine.fitBounds(bounds, {
      animate: false,
      maxZoom,
      paddingTopLeft: [marginPx + (fitsBesideButtons ? BUTTONS_PX : 0), marginPx],
      paddingBottomRight: [marginPx + rightPx, marginPx],
    });
    this.isMovedByUser = false;
    this.#repeatFit = () => this.fitToArea(bounds, options);
  }

  /** Adds a button below the zoom buttons. Returns its element, so that the caller can show its state. */
  addButton({ icon, label, className = "", onPress }: MapButton): HTMLButtonElement {
    const bar = L.DomUtil.create("div", "leaflet-bar");
    const button = L.DomUtil.create("button", `map-button ${className}`, bar);
    button.type = "button";
    button.title = label;
    button.ariaLabel = label;
    button.innerHTML = icon;
    button.addEventListener("click", onPress);
    // A tap on the button and another one on the map must not count as a double tap.
    L.DomEvent.disableClickPropagation(bar);
    bar.addEventListener("click", (event) => event.stopPropagation());
    const control = new L.Control({ position: "topleft" });
    control.onAdd = () => bar;
    control.addTo(this.engine);
    return button;
  }

  close(): void {
    clearTimeout(this.#timer);
    this.#resizing.disconnect();
    this.engine.remove();
    // The engine must not continue a running zoom after the map was removed.
    Reflect.set(this.engine, "_animatingZoom", false);
  }
}

/** Loads missing images again. Without them, that part of the map would seem to have no locations. */
function retryFailedTiles(layer: L.TileLayer): void {
  const failures = new WeakMap<HTMLImageElement, number>();
  layer.on("tileerror", ({ tile }) => {
    const count = failures.get(tile) ?? 0;
    const pauseMs = RETRY_DELAYS_MS[count];
    if (pauseMs === undefined) return;
    failures.set(tile, count + 1);
    const { src } = tile;
    setTimeout(() => {
      // The map may have moved, so that the image is no longer needed.
      if (tile.isConnected) tile.src = src;
    }, pauseMs);
  });
}

/**
 * Whether an event moves the page, not the map.
 * - If the user has zoomed into the page, the map may fill the screen. All touches then move the page.
 *   Otherwise, the user could not leave the map.
 * - On a page that scrolls, one finger moves the page, and two fingers move the map.
 * - A wheel counts as one finger, unless it zooms. Browsers report two fingers on a trackpad as a wheel that
 *   zooms.
 */
function isPageScroll(event: TouchEvent | WheelEvent, map: HTMLElement): boolean {
  const { touchAction } = getComputedStyle(map);
  if (touchAction === "manipulation") return true;
  const isSingle = "touches" in event ? event.touches.length === 1 : !event.ctrlKey;
  return touchAction !== "none" && isSingle && isInScrollablePage(map);
}

/**
 * Returns a function that tells which events of a wheel should zoom. A trackpad sends many small events for
 * two fingers. The engine would zoom for each of them, so that a short pinch would lead from a continent to a
 * street.
 */
function createWheelFilter(): (event: WheelEvent) => boolean {
  let last = Number.NEGATIVE_INFINITY;
  let distancePx = 0;
  return ({ deltaX, deltaY, timeStamp }) => {
    const isFirst = timeStamp - last > WHEEL_PAUSE_MS;
    last = timeStamp;
    distancePx += deltaY;
    // A movement to the side is meant to move the map, not to zoom.
    const isSideways = Math.abs(deltaX) > Math.abs(deltaY);
    if (isSideways || (!isFirst && Math.abs(distancePx) < ZOOM_STEP_PX)) return false;
    distancePx = 0;
    return true;
  };
}

/**
 * Whether a touch on the map can scroll the page around it. It can't if the whole page fits on the screen.
 */
function isInScrollablePage({ parentElement: container }: HTMLElement): boolean {
  if (!container) return false;
  const isLong = container.scrollHeight > container.clientHeight + 1;
  const canScroll = /auto|scroll/.test(getComputedStyle(container).overflowY);
  return (isLong && canScroll) || isInScrollablePage(container);
}
