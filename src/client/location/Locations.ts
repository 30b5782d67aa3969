import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import type { LocationDistance, StoredLocation } from "../connection/User.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { type MapLayerConfig, readMapLayers } from "../maps/MapLayerConfig.ts";
import { PlacesInFilters } from "./filters/PlacesInFilters.ts";
import { nameOf } from "./Place.ts";
import { LocationPanel } from "./panel/LocationPanel.ts";

/** The places that all dashboards are about, until the user clears them. */
export class Locations {
  readonly #app: App;
  /** The one that was opened last. It may be closed already. */
  panel: LocationPanel | undefined = undefined;
  /** How far places were searched last, since the client started. */
  searchedDistance: LocationDistance | undefined = undefined;
  /** They hold for a request that the server may still refuse. */
  tried: readonly StoredLocation[] | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get isOffered(): boolean {
    return this.#app.features.hasFeature("locationService");
  }

  /** Whether the user can turn the service on and off here. */
  get canSwitch(): boolean {
    return this.isOffered && this.#app.device.position !== undefined;
  }

  get isOn(): boolean {
    return this.#app.user.enableLocationService;
  }

  get applied(): readonly StoredLocation[] {
    return this.isOffered ? (this.tried ?? this.#app.user.selectedLocations ?? []) : [];
  }

  /** Those that a dashboard tells of. */
  get onDashboards(): readonly StoredLocation[] {
    return this.#config?.geoCubeId === undefined ? [] : this.applied;
  }

  /** The places in a few words; empty without any. */
  get label(): string {
    const [first] = this.applied;
    if (!first) return "";
    return this.applied.length === 1 ? nameOf(first) : `${this.applied.length} locations`;
  }

  /** What the line of filters under a dashboard's title says of its places. */
  summarize(places: readonly StoredLocation[]): string {
    const [first] = places;
    if (!first) return "";
    if (places.length === 1) return nameOf(first);
    // Who works offline without a sign-in has no search behind that has told what the places are.
    const { geoKeyName = this.#app.texts.LOCATION_TAB_BUTTON_TEXT } = this.#app.user.location ?? {};
    return `${geoKeyName} (${places.length})`;
  }

  get distanceUnit(): string | undefined {
    return this.#config?.distanceUnit;
  }

  get unitText(): string {
    const { texts } = this.#app;
    const isMiles = this.distanceUnit === "miles";
    return isMiles ? texts.LOCATION_DISTANCE_MILES : texts.LOCATION_DISTANCE_KILOMETRES;
  }

  /** How far one can search. Where there is a map, the area that it shows comes first. */
  get distances(): readonly LocationDistance[] {
    const { availableDistances = [] } = this.#config ?? {};
    const unit = this.distanceUnit;
    const make = (text: string, value: number) => ({ text, value, ...(unit && { unit }) });
    return [
      ...(this.mapLayers ? [make(this.#app.texts.MAP, 0)] : []),
      ...availableDistances.map((value) => make(`${value}${this.unitText}`, value)),
    ];
  }

  /** Nothing where the server offers no map. */
  get mapLayers(): readonly MapLayerConfig[] | undefined {
    const { features, session } = this.#app;
    const layers = session.response?.serverConfig?.locationMapLayers;
    return features.hasFeature("supportsLocationBoundingBox") ? readMapLayers(layers) : undefined;
  }

  get openPanel(): LocationPanel | undefined {
    return this.panel?.panel.isOpen ? this.panel : undefined;
  }

  /** What back does before it leaves the page. */
  get wayBack(): (() => void) | undefined {
    return this.openPanel?.panel.goBack;
  }

  /** Lets the user choose places for all dashboards. */
  open(): void {
    this.choose(this.applied, this.save);
  }

  /** Lets the user choose others than these. */
  choose(
    before: readonly StoredLocation[],
    onApply: (places: readonly StoredLocation[]) => void,
  ): void {
    this.panel?.panel.leave();
    this.panel = new LocationPanel(this.#app, before, onApply);
    void this.#app.home.help.visit("location");
    void this.panel.begin();
  }

  /** From now on, every request about a dashboard names these places. */
  save(places: readonly StoredLocation[]): void {
    void this.#app.entrance.store.keep({ selectedLocations: places });
  }

  /** Lets a request be about these places, and keeps them if it succeeds. */
  async tryOut(
    places: readonly StoredLocation[],
    request: () => Promise<boolean>,
  ): Promise<boolean> {
    this.tried = places;
    try {
      const isDone = await request();
      if (isDone) this.save(places);
      return isDone;
    } finally {
      this.tried = undefined;
    }
  }

  /** For the panel in which the filters of a dashboard are changed. */
  openInFilters(dashboard: Dashboard): PlacesInFilters | undefined {
    const isOffered = dashboard.features.hasFeature("locationService");
    return isOffered ? new PlacesInFilters(this, dashboard) : undefined;
  }

  keepDistance(distance: LocationDistance): void {
    void this.#app.entrance.store.keep({ locationDistance: distance });
  }

  /** False if the user wants to keep them. */
  async clear(): Promise<boolean> {
    const { messages, texts } = this.#app;
    const isSure = await messages.confirm("", texts.CLEAR_LOCATION_FILTERS_MESSAGE);
    if (isSure) this.save([]);
    return isSure;
  }

  /** Without the service, no places hold either, and they don't come back with it. */
  async turn(isOn: boolean): Promise<void> {
    if (!isOn && this.applied.length > 0 && !(await this.clear())) return;
    void this.#app.entrance.store.keep({ enableLocationService: isOn });
  }

  get #config() {
    return this.#app.session.response?.serverConfig?.locConfig;
  }
}

/** As requests name places. */
export function writeLocations(places: readonly StoredLocation[]): string {
  return JSON.stringify(places.map(({ hostCode }) => encodeURIComponent(hostCode)));
}
