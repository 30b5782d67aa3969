import L from "leaflet";
import type { Texts } from "../../shared/text/texts.ts";
import type { MapLayerConfig } from "./MapLayerConfig.ts";
import { boundsOf, type MapLayer, toMapLayer } from "./toMapLayer.ts";

const RESIZE_MS = 300;
/** The map comes no nearer by itself: a single place has no width, and needs its surroundings. */
const NEAREST_ZOOM = 13;
/** On a bad line, single pictures get lost: these are asked for again, after each of these pauses. */
const PAUSES_MS = [1000, 10_000];
/** What the buttons cover, at the left. */
const BUTTONS_PX = 54;
/** A wheel that has stood still for so long begins anew. */
const WHEEL_PAUSE_MS = 200;
/** So far a wheel goes on for each further zoom. */
const ZOOM_STEP_PX = 100;

interface Fitting {
  readonly maxZoom: number;
  readonly marginPx?: number;
  /** Tells how much of the map something covers at the right. */
  readonly findRightPx?: () => number;
}

interface MapButton {
  /** An icon as markup, from our own files. */
  readonly icon: string;
  /** Names the button for screen readers. */
  readonly label: string;
  readonly className?: string;
  readonly onPress: () => void;
}

/**
 * A map of the server's layers in an element of the page, for as long as the element is there.
 * Whoever shows one adds to `engine` what else is to lie on it.
 */
export class ServerMap {
  readonly engine: L.Map;
  readonly #layers: L.LayerGroup;
  readonly #resizing: ResizeObserver;
  /** Is told whether a layer stays empty because its pictures don't come. */
  onBlank: (isBlank: boolean) => void = () => undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Shows the same area in another size. */
  #fitAgain: (() => void) | undefined;
  /** Its user looks at something else than what it was to show. */
  isMoved = false;

  constructor(
    element: HTMLElement,
    texts: Texts,
    options: Pick<L.MapOptions, "center" | "zoom" | "minZoom">,
  ) {
    const isZoom = joinSteps();
    const spare = (event: TouchEvent | WheelEvent) => {
      if (isForPage(event, element)) event.stopPropagation();
      else if ("deltaY" in event && !isZoom(event)) L.DomEvent.stop(event);
    };
    element.addEventListener("touchstart", spare, { capture: true, passive: true });
    element.addEventListener("wheel", spare, { capture: true, passive: false });
    this.engine = L.map(element, {
      crs: L.CRS.EPSG4326,
      worldCopyJump: true,
      attributionControl: false,
      // Pictures that fade in can leave those of another zoom behind, seen through the upper layers.
      fadeAnimation: false,
      // Its names would be English.
      zoomControl: false,
      ...options,
    });
    L.control.zoom({ zoomInTitle: texts.ZOOM_IN, zoomOutTitle: texts.ZOOM_OUT }).addTo(this.engine);
    this.#layers = L.layerGroup().addTo(this.engine);
    this.#resizing = new ResizeObserver(() => {
      clearTimeout(this.#timer);
      this.#timer = setTimeout(() => {
        // Out of sight it has no size.
        if (element.clientWidth === 0) return;
        this.engine.invalidateSize();
        if (!this.isMoved) this.#fitAgain?.();
      }, RESIZE_MS);
    });
    this.engine.on("movestart", () => {
      this.isMoved = true;
    });
    this.#resizing.observe(element);
  }

  /** Shows these layers in place of those before, and all that they cover. */
  showLayers(configs: readonly MapLayerConfig[], findRightPx?: () => number): void {
    const layers = toMapLayer(configs);
    this.#layers.clearLayers();
    const bounds = boundsOf(layers);
    if (bounds) this.fit(bounds, { maxZoom: NEAREST_ZOOM, ...(findRightPx && { findRightPx }) });
    this.onBlank(false);
    /** Of each layer that was answered, whether any picture has come. */
    const answered = new Map<MapLayer, boolean>();
    const note = (layer: MapLayer, hasCome: boolean) => {
      answered.set(layer, hasCome);
      // Where the land has come, nobody would miss the figures on it.
      this.onBlank([...answered.values()].includes(false));
    };
    for (const layer of layers) {
      layer.on("tileload", () => note(layer, true));
      layer.on("tileerror", () => note(layer, answered.get(layer) ?? false));
      fillGaps(layer);
      this.#layers.addLayer(layer);
    }
  }

  /** Shows a whole area, beside the buttons unless it would have to become smaller for them. */
  fit(bounds: L.LatLngBounds, fitting: Fitting): void {
    const { maxZoom, marginPx = 0, findRightPx } = fitting;
    const rightPx = findRightPx?.() ?? 0;
    const { engine } = this;
    const findZoom = (leftPx: number) => {
      const covered = L.point(leftPx + marginPx + rightPx, 2 * marginPx);
      return Math.min(engine.getBoundsZoom(bounds, false, covered), maxZoom);
    };
    const isRoomy = findZoom(BUTTONS_PX + marginPx) === findZoom(marginPx);
    engine.fitBounds(bounds, {
      animate: false,
      maxZoom,
      paddingTopLeft: [marginPx + (isRoomy ? BUTTONS_PX : 0), marginPx],
      paddingBottomRight: [marginPx + rightPx, marginPx],
    });
    this.isMoved = false;
    this.#fitAgain = () => this.fit(bounds, fitting);
  }

  /** Adds a button below those for the zoom. Gives its element, for the looks of its states. */
  addButton({ icon, label, className = "", onPress }: MapButton): HTMLButtonElement {
    const bar = L.DomUtil.create("div", "leaflet-bar");
    const button = L.DomUtil.create("button", `map-button ${className}`, bar);
    button.type = "button";
    button.title = label;
    button.ariaLabel = label;
    button.innerHTML = icon;
    button.addEventListener("click", onPress);
    // A tap on it and the next one on the map are no double tap.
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
    // The engine would go on with a zoom under way, on a page that is gone.
    Reflect.set(this.engine, "_animatingZoom", false);
  }
}

/** Where one is missing, there seem to be no places, or none with figures. */
function fillGaps(layer: L.TileLayer): void {
  const failures = new WeakMap<HTMLImageElement, number>();
  layer.on("tileerror", ({ tile }) => {
    const count = failures.get(tile) ?? 0;
    const pauseMs = PAUSES_MS[count];
    if (pauseMs === undefined) return;
    failures.set(tile, count + 1);
    const { src } = tile;
    setTimeout(() => {
      // The map may be elsewhere by now.
      if (tile.isConnected) tile.src = src;
    }, pauseMs);
  });
}

/**
 * On a page that was zoomed into, a map can be all there is to see: fingers then move the page, or there
 * would be no way back. On one that scrolls, a single finger does, and two move the map. A wheel counts as
 * one finger, unless it zooms: that is also what a trackpad makes of two that do.
 */
function isForPage(event: TouchEvent | WheelEvent, map: HTMLElement): boolean {
  const { touchAction } = getComputedStyle(map);
  if (touchAction === "manipulation") return true;
  const isSingle = "touches" in event ? event.touches.length === 1 : !event.ctrlKey;
  return touchAction !== "none" && isSingle && liesInLongPage(map);
}

/**
 * Tells which steps of a wheel are to zoom. A trackpad makes many small ones of two fingers: the engine
 * would zoom for each, and a short pinch would lead from a continent to a street.
 */
function joinSteps(): (step: WheelEvent) => boolean {
  let last = Number.NEGATIVE_INFINITY;
  let distancePx = 0;
  return ({ deltaX, deltaY, timeStamp }) => {
    const isFirst = timeStamp - last > WHEEL_PAUSE_MS;
    last = timeStamp;
    distancePx += deltaY;
    // Who wants to move the map means no zoom.
    const isSideways = Math.abs(deltaX) > Math.abs(deltaY);
    if (isSideways || (!isFirst && Math.abs(distancePx) < ZOOM_STEP_PX)) return false;
    distancePx = 0;
    return true;
  };
}

/** Where all fits on the screen, a finger that is left to the page would do nothing. */
function liesInLongPage({ parentElement: around }: HTMLElement): boolean {
  if (!around) return false;
  const isLong = around.scrollHeight > around.clientHeight + 1;
  const canScroll = /auto|scroll/.test(getComputedStyle(around).overflowY);
  return (isLong && canScroll) || liesInLongPage(around);
}
