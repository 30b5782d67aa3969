import L from "leaflet";

/**
 * The smallest width or height of a selected area. With a smaller line, the user probably didn't mean to
 * select anything.
 */
const MIN_SIZE_PX = 12;
/** The smallest distance between two corners of the line. More corners would only make the request longer. */
const MIN_STEP_PX = 3;

/**
 * Lets the user select locations by drawing a line around them. While it is active, drags don't move the map.
 */
export class Lasso {
  readonly #map: L.Map;
  readonly #line = L.polyline([], { interactive: false, pane: "tooltipPane" });
  readonly #onDrawn: (corners: readonly L.LatLng[]) => void;
  #points: readonly L.Point[] = [];
  #pointerId: number | undefined;
  #isActive = false;

  constructor(map: L.Map, onDrawn: (corners: readonly L.LatLng[]) => void) {
    this.#map = map;
    this.#onDrawn = onDrawn;
    const element = map.getContainer();
    element.addEventListener("pointerdown", this.#startLine);
    element.addEventListener("pointermove", this.#extendLine);
    element.addEventListener("pointerup", this.#finishLine);
    // `lostpointercapture` also fires after each `pointerup`. If a mouse button is released outside the
    // window, it is the only event.
    element.addEventListener("lostpointercapture", this.#cancelLine);
  }

  set isActive(isActive: boolean) {
    if (isActive === this.#isActive) return;
    this.#isActive = isActive;
    this.#cancelLine();
    const { boxZoom, dragging, touchZoom } = this.#map;
    for (const gesture of [boxZoom, dragging, touchZoom]) {
      if (isActive) gesture.disable();
      else gesture.enable();
    }
  }

  readonly #startLine = (event: PointerEvent): void => {
    const isOnMap = event.target instanceof Element && !event.target.closest(".leaflet-control");
    // A second finger cancels the line that the first one draws.
    if (!event.isPrimary) this.#cancelLine();
    if (!this.#isActive || !event.isPrimary || event.button !== 0 || !isOnMap) return;
    this.#map.getContainer().setPointerCapture(event.pointerId);
    this.#pointerId = event.pointerId;
    this.#points = [this.#map.mouseEventToContainerPoint(event)];
    this.#line.setLatLngs([]).addTo(this.#map);
  };

  readonly #extendLine = (event: PointerEvent): void => {
    if (event.pointerId !== this.#pointerId) return;
    const point = this.#map.mouseEventToContainerPoint(event);
    if ((this.#points.at(-1)?.distanceTo(point) ?? 0) < MIN_STEP_PX) return;
    this.#points = [...this.#points, point];
    this.#line.addLatLng(this.#map.containerPointToLatLng(point));
  };

  readonly #finishLine = (event: PointerEvent): void => {
    if (event.pointerId !== this.#pointerId) return;
    const points = this.#points;
    this.#cancelLine();
    const { x, y } = L.bounds([...points]).getSize();
    if (points.length < 3 || Math.max(x, y) < MIN_SIZE_PX) return;
    this.#onDrawn(points.map((point) => this.#map.containerPointToLatLng(point)));
  };

  readonly #cancelLine = (): void => {
    this.#pointerId = undefined;
    this.#points = [];
    this.#line.remove();
  };
}
