import L from "leaflet";
import type { Texts } from "../../../shared/text/texts.ts";
import { LongPress } from "../../../shared/ui/input/LongPress.ts";
import { readTextScale } from "../../../shared/ui/textScale.ts";
import type { Position } from "../../device/Device.ts";
import { ServerMap } from "../../maps/ServerMap.ts";
import type { Area, DrawnMap, PlaceMap } from "../panel/PlaceMap.ts";
import { PinLayer, type ShownPins, toLatLng } from "./PinLayer.ts";

/** If the map has moved by less than this, it still shows the same area. */
const MIN_MOVE_PX = 8;
const INITIAL_ZOOM = 12;
const DETAILS_HEIGHT_PX = 140;
/** The room that a pin needs around its position. */
const PIN_PX = 32;

interface Gestures {
  readonly onTap: (hostCode: string | undefined) => void;
  readonly onHold: (hostCode: string) => void;
}

/** Draws the map with the locations in the page. */
export class PinMap implements DrawnMap {
  readonly #map: ServerMap;
  readonly #pins: PinLayer;
  readonly #state: PlaceMap;
  readonly #gestures: Gestures;
  readonly #press = new LongPress();
  /** The map is moving, but not because of the user. */
  #isMovedByScript = false;

  constructor(
    element: HTMLElement,
    texts: Texts,
    state: PlaceMap,
    here: Position,
    gestures: Gestures,
  ) {
    const { center = here, zoom = INITIAL_ZOOM } = state.view ?? {};
    this.#state = state;
    this.#gestures = gestures;
    this.#map = new ServerMap(element, texts, { center: toLatLng(center), zoom, minZoom: 1 });
    this.#map.showLayers(state.layers);
    const { engine } = this.#map;
    if (state.view) engine.setView(toLatLng(center), zoom, { animate: false });
    this.#pins = new PinLayer(engine);
    state.view = { center: toPosition(engine.getCenter()), zoom: engine.getZoom() };
    engine.on("moveend", this.#onMoved);
    engine.on("click", ({ containerPoint }) => this.#tap(containerPoint));
    const holdAt = (event: MouseEvent) => () =>
      this.#holdPin(engine.mouseEventToContainerPoint(event));
    element.addEventListener("pointerdown", (event) => this.#press.start(event, holdAt(event)));
    element.addEventListener("pointermove", this.#press.move);
    element.addEventListener("pointerup", this.#press.end);
    element.addEventListener("pointercancel", this.#press.reset);
    element.addEventListener("contextmenu", (event) => {
      this.#press.handleContextMenu(event, holdAt(event));
      // The browser's menu for images would be useless here.
      event.preventDefault();
    });
    state.setDrawnMap(this);
  }

  get area(): Area {
    const bounds = this.#map.engine.getBounds();
    return {
      southWest: toPosition(bounds.getSouthWest()),
      northEast: toPosition(bounds.getNorthEast()),
    };
  }

  addButton(...button: Parameters<ServerMap["addButton"]>): void {
    this.#map.addButton(...button);
  }

  show(shown: ShownPins): void {
    const { here, pins } = shown;
    this.#pins.show(shown);
    if (!this.#state.mustFitPlaces) return;
    this.#state.mustFitPlaces = false;
    const places = [here, ...pins.map(({ position }) => position)].map(toLatLng);
    this.#isMovedByScript = true;
    this.#map.fit(L.latLngBounds(places), { maxZoom: INITIAL_ZOOM, marginPx: PIN_PX });
    this.#isMovedByScript = false;
  }

  moveTo(position: Position): Promise<void> {
    return new Promise((resolve) => {
      this.#map.engine.once("moveend", () => resolve());
      this.#map.engine.panTo(toLatLng(position));
    });
  }

  close(): void {
    this.#press.cancel();
    this.#state.detach(this);
    this.#map.close();
  }

  readonly #onMoved = (): void => {
    const { engine } = this.#map;
    const center = toPosition(engine.getCenter());
    const { view } = this.#state;
    const zoom = engine.getZoom();
    // When only its size changes, the centre of the map can move by about a pixel.
    const project = (position: Position) => engine.project(toLatLng(position), zoom);
    const distance = view ? project(view.center).distanceTo(project(center)) : 0;
    const isSame = view?.zoom === zoom && distance < MIN_MOVE_PX;
    this.#state.view = { center, zoom };
    if (view && !isSame && !this.#isMovedByScript) this.#state.onMoved();
  };

  #tap(point: L.Point): void {
    const pin = this.#pins.find(point);
    this.#gestures.onTap(pin?.hostCode);
    this.#keepPinVisible(point);
  }

  /** Returns false if there is no pin at this point. */
  #holdPin(point: L.Point): boolean {
    const pin = this.#pins.find(point);
    if (!pin) return false;
    this.#gestures.onHold(pin.hostCode);
    this.#keepPinVisible(point);
    return true;
  }

  /**
   * The details of the tapped location cover the bottom of the map. If the pin is there, moves the map up.
   */
  #keepPinVisible(point: L.Point): void {
    const { engine } = this.#map;
    const { y: height } = engine.getSize();
    const covered = point.y - (height - Math.min(DETAILS_HEIGHT_PX * readTextScale(), height / 2));
    if (this.#state.focused === undefined || covered <= 0) return;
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
