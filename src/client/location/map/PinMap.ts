import L from "leaflet";
import type { Texts } from "../../../shared/text/texts.ts";
import { LongPress } from "../../../shared/ui/input/LongPress.ts";
import { getTextScale } from "../../../shared/ui/textScale.ts";
import type { Position } from "../../device/Device.ts";
import { ServerMap } from "../../maps/ServerMap.ts";
import type { Area, DrawnMap, LocationMapState } from "../panel/LocationMapState.ts";
import { PinLayer, type ShownPins, toLatLng } from "./PinLayer.ts";

/** If the map has moved by less than this, it still shows the same area. */
const MIN_MOVE_PX = 8;
const INITIAL_ZOOM = 12;
const DETAILS_HEIGHT_PX = 140;
/** The space between the outermost pins and the edge of the map. */
const PIN_MARGIN_PX = 32;

interface Gestures {
  readonly onTap: (hostCode: string | undefined) => void;
  readonly onLongPress: (hostCode: string) => void;
}

/** The map in the page, with a pin for each location. */
export class PinMap implements DrawnMap {
  readonly #map: ServerMap;
  readonly #pins: PinLayer;
  readonly #state: LocationMapState;
  readonly #gestures: Gestures;
  readonly #longPress = new LongPress();
  /** Whether the client is moving the map, not the user. */
  #isMovedByScript = false;

  constructor(
    element: HTMLElement,
    texts: Texts,
    state: LocationMapState,
    userPosition: Position,
    gestures: Gestures,
  ) {
    const { center = userPosition, zoom = INITIAL_ZOOM } = state.lastView ?? {};
    this.#state = state;
    this.#gestures = gestures;
    this.#map = new ServerMap(element, texts, { center: toLatLng(center), zoom, minZoom: 1 });
    this.#map.showLayers(state.layers);
    const { engine } = this.#map;
    if (state.lastView) engine.setView(toLatLng(center), zoom, { animate: false });
    this.#pins = new PinLayer(engine);
    state.lastView = { center: toPosition(engine.getCenter()), zoom: engine.getZoom() };
    engine.on("moveend", this.#saveView);
    engine.on("click", ({ containerPoint }) => this.#handleTap(containerPoint));
    const createLongPressHandler = (event: MouseEvent) => () =>
      this.#handleLongPress(engine.mouseEventToContainerPoint(event));
    element.addEventListener("pointerdown", (event) =>
      this.#longPress.startWaiting(event, createLongPressHandler(event)),
    );
    element.addEventListener("pointermove", this.#longPress.handlePointerMove);
    element.addEventListener("pointerup", this.#longPress.handlePointerUp);
    element.addEventListener("pointercancel", this.#longPress.reset);
    element.addEventListener("contextmenu", (event) => {
      this.#longPress.handleContextMenu(event, createLongPressHandler(event));
      // The browser's menu for images would be useless here.
      event.preventDefault();
    });
    state.setDrawnMap(this);
  }

  get visibleArea(): Area {
    const bounds = this.#map.engine.getBounds();
    return {
      southWest: toPosition(bounds.getSouthWest()),
      northEast: toPosition(bounds.getNorthEast()),
    };
  }

  addButton(...button: Parameters<ServerMap["addButton"]>): void {
    this.#map.addButton(...button);
  }

  showPins(shown: ShownPins): void {
    const { userPosition, pins } = shown;
    this.#pins.showPins(shown);
    if (!this.#state.mustShowAllLocations) return;
    this.#state.mustShowAllLocations = false;
    const positions = [userPosition, ...pins.map(({ position }) => position)].map(toLatLng);
    this.#isMovedByScript = true;
    this.#map.fitToArea(L.latLngBounds(positions), {
      maxZoom: INITIAL_ZOOM,
      marginPx: PIN_MARGIN_PX,
    });
    this.#isMovedByScript = false;
  }

  moveTo(position: Position): Promise<void> {
    return new Promise((resolve) => {
      this.#map.engine.once("moveend", () => resolve());
      this.#map.engine.panTo(toLatLng(position));
    });
  }

  close(): void {
    this.#longPress.stopWaiting();
    this.#state.removeDrawnMap(this);
    this.#map.close();
  }

  readonly #saveView = (): void => {
    const { engine } = this.#map;
    const center = toPosition(engine.getCenter());
    const { lastView } = this.#state;
    const zoom = engine.getZoom();
    // Measure in pixels: if only the size of the map changes, its centre can still move by about a pixel.
    const project = (position: Position) => engine.project(toLatLng(position), zoom);
    const distance = lastView ? project(lastView.center).distanceTo(project(center)) : 0;
    const isSame = lastView?.zoom === zoom && distance < MIN_MOVE_PX;
    this.#state.lastView = { center, zoom };
    if (lastView && !isSame && !this.#isMovedByScript) this.#state.setHasMoved();
  };

  #handleTap(point: L.Point): void {
    const pin = this.#pins.findPinAt(point);
    this.#gestures.onTap(pin?.hostCode);
    this.#movePinAboveDetails(point);
  }

  /** Returns false if there is no pin at this point. */
  #handleLongPress(point: L.Point): boolean {
    const pin = this.#pins.findPinAt(point);
    if (!pin) return false;
    this.#gestures.onLongPress(pin.hostCode);
    this.#movePinAboveDetails(point);
    return true;
  }

  /**
   * The details of the tapped location cover the bottom of the map. If the pin is there, moves the map up.
   */
  #movePinAboveDetails(point: L.Point): void {
    const { engine } = this.#map;
    const { y: height } = engine.getSize();
    const covered = point.y - (height - Math.min(DETAILS_HEIGHT_PX * getTextScale(), height / 2));
    if (this.#state.focusedCode === undefined || covered <= 0) return;
    this.#isMovedByScript = true;
    engine.once("moveend", () => {
      this.#isMovedByScript = false;
    });
    engine.panBy([0, covered]);
  }
}

function toPosition({ lat, lng }: L.LatLng): Position {
  return { latitude: lat, longitude: lng };
}
