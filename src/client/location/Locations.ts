import { observeFields } from "../../shared/core/observeFields.ts";
import { format } from "../../shared/text/texts.ts";
import type { App } from "../app/App.ts";
import type { LocationDistance, StoredLocation } from "../connection/User.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { type MapLayerConfig, readMapLayers } from "../maps/MapLayerConfig.ts";
import { FilterPanelLocations } from "./filters/FilterPanelLocations.ts";
import { locationNameOf } from "./MapLocation.ts";
import { LocationPanel } from "./panel/LocationPanel.ts";

/** The locations that the user has selected. They apply to all dashboards until the user clears them. */
export class Locations {
  readonly #app: App;
  /** The panel that was opened last. It may already be closed. */
  panel: LocationPanel | undefined = undefined;
  /** The distance within which the client last searched. Undefined until the first search. */
  searchedDistance: LocationDistance | undefined = undefined;
  /** The locations that the running request applies. They are only stored if the request succeeds. */
  pendingLocations: readonly StoredLocation[] | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get isSupported(): boolean {
    return this.#app.features.hasFeature("locationService");
  }

  /** Whether the user can turn the location service on and off in this client. */
  get canToggleLocationService(): boolean {
    return this.isSupported && this.#app.device.position !== undefined;
  }

  get isLocationServiceOn(): boolean {
    return this.#app.user.enableLocationService;
  }

  get appliedLocations(): readonly StoredLocation[] {
    return this.isSupported
      ? (this.pendingLocations ?? this.#app.user.selectedLocations ?? [])
      : [];
  }

  /** The selected locations for the summary of a dashboard's filters. */
  get locationsForSummary(): readonly StoredLocation[] {
    return this.#serverConfig?.geoCubeId === undefined ? [] : this.appliedLocations;
  }

  /** The selection as a short text, such as "2 locations". Empty if there is none. */
  get selectionLabel(): string {
    const [first] = this.appliedLocations;
    if (!first) return "";
    return this.appliedLocations.length === 1
      ? locationNameOf(first)
      : format(this.#app.texts.LOCATION_COUNT, this.appliedLocations.length);
  }

  /** Returns the text about the locations in the summary below a dashboard's title, such as "Store (2)". */
  summarize(locations: readonly StoredLocation[]): string {
    const [first] = locations;
    if (!first) return "";
    if (locations.length === 1) return locationNameOf(first);
    // The client only knows this name after a search. For example, it is missing if the user works offline
    // without signing in.
    const { geoKeyName = this.#app.texts.LOCATION_TAB_BUTTON_TEXT } = this.#app.user.location ?? {};
    return `${geoKeyName} (${locations.length})`;
  }

  get distanceUnit(): string | undefined {
    return this.#serverConfig?.distanceUnit;
  }

  get distanceUnitText(): string {
    const { texts } = this.#app;
    const isMiles = this.distanceUnit === "miles";
    return isMiles ? texts.LOCATION_DISTANCE_MILES : texts.LOCATION_DISTANCE_KILOMETRES;
  }

  /**
   * The distances that the user can choose. If there is a map, the first one is 0, which stands for the
   * visible area.
   */
  get selectableDistances(): readonly LocationDistance[] {
    const { availableDistances = [] } = this.#serverConfig ?? {};
    const unit = this.distanceUnit;
    const make = (text: string, value: number) => ({ text, value, ...(unit && { unit }) });
    return [
      ...(this.mapLayers ? [make(this.#app.texts.MAP, 0)] : []),
      ...availableDistances.map((value) => make(`${value}${this.distanceUnitText}`, value)),
    ];
  }

  /** Undefined if the server offers no map. */
  get mapLayers(): readonly MapLayerConfig[] | undefined {
    const { features, session } = this.#app;
    const layers = session.response?.serverConfig?.locationMapLayers;
    return features.hasFeature("supportsLocationBoundingBox") ? readMapLayers(layers) : undefined;
  }

  get visiblePanel(): LocationPanel | undefined {
    return this.panel?.panel.isOpen ? this.panel : undefined;
  }

  /** What the back button does instead of leaving the page. Undefined if the panel is closed. */
  get backAction(): (() => void) | undefined {
    return this.visiblePanel?.panel.handleBackGesture;
  }

  openPanelForAllDashboards(): void {
    this.openPanelWithSelection(this.appliedLocations, this.storeSelection);
  }

  /** Opens the panel with these locations selected. `onApply` gets the new selection. */
  openPanelWithSelection(
    selected: readonly StoredLocation[],
    onApply: (locations: readonly StoredLocation[]) => void,
  ): void {
    this.panel?.panel.discardAndClose();
    this.panel = new LocationPanel(this.#app, selected, onApply);
    void this.#app.home.help.showTopicOnFirstVisit("location");
    void this.panel.locateUserAndSearch();
  }

  /** Stores the locations. From now on, each request about a dashboard contains them. */
  storeSelection(selectedLocations: readonly StoredLocation[]): void {
    void this.#app.entrance.userStore.update({ selectedLocations });
  }

  /** Sends a request about a dashboard with these locations, and stores them if it succeeds. */
  async applyAndStore(
    locations: readonly StoredLocation[],
    request: () => Promise<boolean>,
  ): Promise<boolean> {
    this.pendingLocations = locations;
    try {
      const isDone = await request();
      if (isDone) this.storeSelection(locations);
      return isDone;
    } finally {
      this.pendingLocations = undefined;
    }
  }

  /**
   * Returns the locations for the filter panel of a dashboard. Undefined if the server doesn't support
   * locations.
   */
  createFilterPanelLocations(dashboard: Dashboard): FilterPanelLocations | undefined {
    const isOffered = dashboard.features.hasFeature("locationService");
    return isOffered ? new FilterPanelLocations(this, dashboard) : undefined;
  }

  storeDistance(distance: LocationDistance): void {
    void this.#app.entrance.userStore.update({ locationDistance: distance });
  }

  /** Clears the selection after asking the user. Returns false if the user wants to keep it. */
  async clearSelectionAfterConfirmation(): Promise<boolean> {
    const { messages, texts } = this.#app;
    const isSure = await messages.confirm("", texts.CLEAR_LOCATION_FILTERS_MESSAGE);
    if (isSure) this.storeSelection([]);
    return isSure;
  }

  /** Turning the service off also clears the selected locations, so the client asks the user first. */
  async setLocationServiceOn(isOn: boolean): Promise<void> {
    if (
      !isOn &&
      this.appliedLocations.length > 0 &&
      !(await this.clearSelectionAfterConfirmation())
    )
      return;
    void this.#app.entrance.userStore.update({ enableLocationService: isOn });
  }

  get #serverConfig() {
    return this.#app.session.response?.serverConfig?.locConfig;
  }
}

/** Returns the locations in the format of requests. */
export function serializeLocations(locations: readonly StoredLocation[]): string {
  return JSON.stringify(locations.map(({ hostCode }) => encodeURIComponent(hostCode)));
}
