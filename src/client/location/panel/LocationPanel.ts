import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { SearchHeader, type SearchSettings } from "../../../shared/ui/headers/SearchHeader.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { LocationDistance, StoredLocation } from "../../connection/User.ts";
import type { Position } from "../../device/Device.ts";
import type { FilterChoice } from "../../filters/FilterChoice.ts";
import { type Place, readFoundPlaces } from "../Place.ts";
import { LocationFilterPage, LocationFilters } from "./LocationFilters.ts";
import { PlaceList } from "./PlaceList.ts";
import { type Area, PlaceMap } from "./PlaceMap.ts";

const UNEXPECTED =
  "An unexpected error has occurred while getting nearby locations, please try again.";

/**
 * - "off": the user has not turned the service on yet.
 * - "waiting": for the user's position, or for the server.
 * - "failed": the user can try again, and can still change the previous selection.
 */
type Phase = "off" | "waiting" | "found" | "failed";

/** The panel in which the user searches and selects locations. A new one is created each time it opens. */
export class LocationPanel implements PanelPage {
  readonly #app: App;
  readonly #onApply: (places: readonly StoredLocation[]) => void;
  readonly #requests = new LatestRequest();
  /**
   * Whether the map has shown all locations within the current distance. From then on, it stays where the
   * user moves it.
   */
  #hasFittedMap = false;
  readonly name = "locationPanel";
  readonly onDismiss = "drop";
  readonly panel = new Panel(this);
  readonly header: SearchHeader;
  readonly list: PlaceList;
  readonly filters: LocationFilters;
  /** Undefined if the server offers no map. */
  readonly map: PlaceMap | undefined;
  tab: "locations" | "filters" = "locations";
  phase: Phase = "off";
  failure = "";
  /** Whether the map is visible instead of the list. Not used on large screens, which show both. */
  isMapShown = false;
  position: Position | undefined = undefined;
  distance: LocationDistance | undefined = undefined;
  hasNewDistance = false;

  constructor(
    app: App,
    before: readonly StoredLocation[],
    onApply: (places: readonly StoredLocation[]) => void,
  ) {
    this.#app = app;
    this.#onApply = onApply;
    this.header = new SearchHeader(() => app.texts, app.texts.IDS_LOCATION);
    this.header.allowSearch = false;
    this.list = new PlaceList(before, app.locations.panel?.list.sorting);
    this.filters = new LocationFilters(app);
    const { mapLayers } = app.locations;
    this.map = mapLayers && new PlaceMap(mapLayers);
    observeFields(this);
    this.header.events.on("searchentered", (_, text) => this.#searchText(text));
    this.header.events.on("searchcleared", () => this.#clearText());
  }

  get isChanged(): boolean {
    return this.list.isChanged || this.hasNewDistance;
  }

  /** Ends a search first. If the panel closed at once, the selection would be lost. */
  get backAction(): (() => void) | undefined {
    return this.header.phase === "results" ? this.header.clearSearch : undefined;
  }

  /** Whether there is, or will soon be, something to show on a map. */
  get hasMap(): boolean {
    const isSearching = this.phase === "waiting" || this.phase === "found";
    return this.map !== undefined && (isSearching || this.position !== undefined);
  }

  get canApply(): boolean {
    if (this.phase === "off") return false;
    // On the tab with the filters, there is only something to apply if the selected locations have changed.
    if (this.tab === "filters") return this.list.isChanged;
    return this.phase !== "failed" || this.list.rows.length > 0 || this.list.isChanged;
  }

  get distances(): readonly LocationDistance[] {
    const { distances } = this.#app.locations;
    return this.map?.isMissing ? distances.filter(({ value }) => value > 0) : distances;
  }

  get unitText(): string {
    return this.#app.locations.unitText;
  }

  get baseUrl(): string {
    return this.#app.connection.baseUrl;
  }

  async locateAndSearch(): Promise<void> {
    const { device, locations, texts } = this.#app;
    if (!locations.isOn) return;
    this.phase = "waiting";
    const position = await device.position?.locate();
    if (!this.panel.isOpen) return;
    if (!position) return this.#fail(texts.LOCATION_TRACKING_ERROR_MESSAGE);
    this.position = position;
    this.distance = this.#findInitialDistance();
    this.#allowSearch();
    await this.#search();
  }

  /** Repeats what has failed: finding the user's position, or searching for locations. */
  retry(): Promise<void> {
    return this.position ? this.#search() : this.locateAndSearch();
  }

  turnOn(): void {
    void this.#app.locations.setServiceOn(true);
    void this.locateAndSearch();
  }

  async showTab(tab: "locations" | "filters"): Promise<void> {
    this.tab = tab;
    this.#allowSearch();
    this.#updateHeader();
    if (tab === "locations" && this.filters.isOutdated) await this.#search();
  }

  openFilter(choice: FilterChoice): void {
    choice.open();
    this.panel.show(new LocationFilterPage(choice, () => this.closeFilter(choice)));
  }

  /** Stores the selected members of a filter, and returns to the list of filters. */
  closeFilter(choice: FilterChoice): void {
    this.filters.saveSelection(choice);
    this.panel.showPreviousPage();
  }

  async chooseDistance(value: number): Promise<void> {
    const distance = this.distances.find((each) => each.value === value);
    if (!distance) return;
    this.distance = distance;
    this.hasNewDistance = true;
    // Show all locations within the new distance. With the distance 0, the client searches in the visible
    // area, so the map need not move.
    if (value > 0) this.#hasFittedMap = false;
    await this.#search();
  }

  /** Searches in the area to which the user has moved the map. */
  async searchArea(): Promise<void> {
    await (this.distance?.value === 0 ? this.#search() : this.chooseDistance(0));
  }

  /** Moves the map to the user's current position, and searches there. */
  async goToUserPosition(): Promise<void> {
    const position = await this.#app.device.position?.locate();
    if (!position || !this.panel.isOpen) return;
    this.position = position;
    await (await this.map?.drawn)?.moveTo(position);
    if (this.panel.isOpen) await this.#search({ includeFilters: true });
  }

  toggleMap(): void {
    this.isMapShown = !this.isMapShown;
  }

  /** Call after a long press on a pin. Selects or deselects its location, and shows the details. */
  onPinHold(hostCode: string): void {
    const place = this.list.find(hostCode);
    if (place) this.list.toggle(place);
    if (this.map) this.map.focused = hostCode;
  }

  apply(): boolean {
    const { saveDistance } = this.#app.locations;
    if (this.distance) saveDistance(this.distance);
    this.#onApply(this.list.selection);
    return true;
  }

  /** Opens a location in the device's own app for maps. */
  openInMapsApp({ latitude, longitude, name }: Place): void {
    if (latitude === undefined || longitude === undefined) return;
    this.#app.device.openInMapsApp?.({ latitude, longitude }, name ?? "");
  }

  get canOpenMapsApp(): boolean {
    return this.#app.device.openInMapsApp !== undefined;
  }

  /**
   * Returns the distance of the last search or, after a restart, the stored one. If the server doesn't offer
   * it, returns the first available distance.
   */
  #findInitialDistance(): LocationDistance | undefined {
    const { distances, distanceUnit, searchedDistance } = this.#app.locations;
    const known = [searchedDistance, this.#app.user.locationDistance];
    const last = known.find((each) => each && each.unit === distanceUnit);
    return distances.find(({ value }) => value === last?.value) ?? distances[0];
  }

  /** Also requests the filters if there are none yet, because the first search may have failed. */
  async #search({ includeFilters = this.filters.choices.length === 0 } = {}): Promise<void> {
    const { connection, locations } = this.#app;
    const signal = this.#requests.next();
    const { position } = this;
    if (!position) return;
    this.phase = "waiting";
    this.map?.resetForSearch();
    const area = this.distance?.value === 0 ? (await this.map?.drawn)?.area : undefined;
    if (signal.aborted || !this.panel.isOpen) return;
    // Without a map, there is no area to search. Use the first distance instead.
    if (!area && this.distance?.value === 0) [this.distance] = this.distances;
    const reach = this.distance?.value ?? 0;
    locations.searchedDistance = this.distance;
    const options = { ...position, distance: reach, ...areaFields(area), ...this.#textOptions };
    this.filters.isOutdated = false;
    const answer = await connection.requestData(
      {
        resource: "location",
        action: "getLocations",
        includeFilters,
        lazyLoadFilters: true,
        searchOptions: JSON.stringify(options),
        selections: this.filters.selections,
      },
      { mask: false, isRepeatable: true, signal },
    );
    if (signal.aborted || !this.panel.isOpen) return;
    const found = readFoundPlaces(answer.data) ?? {};
    if (!answer.ok || found.errorMessage) return this.#fail(found.errorMessage || UNEXPECTED);
    // If filters were requested but are missing in the answer, the server has none.
    const isGone = includeFilters && this.filters.setFilters(found.filters);
    if (isGone) return this.#search();
    this.#showResults(found, reach);
  }

  #showResults(found: NonNullable<ReturnType<typeof readFoundPlaces>>, reach: number): void {
    const { entrance, user } = this.#app;
    const { keyName, members = [], ...figures } = found;
    this.list.setResults(members, figures, reach);
    if (this.map) this.map.mustFitPlaces = !this.#hasFittedMap;
    this.#hasFittedMap = true;
    this.phase = "found";
    if (keyName === undefined || keyName === user.location?.geoKeyName) return;
    void entrance.userStore.update({ location: { ...user.location, geoKeyName: keyName } });
  }

  #fail(message: string): void {
    this.failure = message;
    this.phase = "failed";
    this.list.showOnlySelected();
    if (this.tab === "filters") void this.showTab("locations");
  }

  #allowSearch(): void {
    this.header.allowSearch = this.tab === "locations" && this.position !== undefined;
  }

  /** The title contains the search text only above the list of locations. */
  #updateHeader(): void {
    const { texts } = this.#app;
    const search = this.tab === "locations" ? this.list.search : undefined;
    this.header.phase = search ? "results" : "idle";
    this.header.title = search ? `${texts.SEARCH}: ${search.text}` : texts.IDS_LOCATION;
  }

  /** The text search as request fields, if the server supports it. Otherwise, the list itself is searched. */
  get #textOptions(): object {
    const { search } = this.list;
    if (!search || !this.#app.features.hasFeature("locationServerSearch")) return {};
    const { caseSensitive, searchType, viewBy } = search.settings;
    return {
      searchText: search.text,
      isBeginsWith: searchType === "start",
      isCaseSensitive: caseSensitive,
      isHostCodeSearch: viewBy === "1",
    };
  }

  #searchText(text: string): boolean {
    if (text === "") return false;
    this.#setTextSearch({ text, settings: this.header.searchSettings });
    return true;
  }

  #clearText(): void {
    this.header.title = this.#app.texts.IDS_LOCATION;
    if (this.list.search) this.#setTextSearch(undefined);
  }

  #setTextSearch(search: { text: string; settings: SearchSettings } | undefined): void {
    this.list.search = search;
    // After a failure, the list has nothing to search in, so ask the server again.
    const isForServer = this.#app.features.hasFeature("locationServerSearch");
    if (isForServer || this.phase === "failed") void this.retry();
  }
}

function areaFields(area: Area | undefined): object {
  const write = ({ latitude, longitude }: Position) => ({ degLat: latitude, degLon: longitude });
  return area ? { boundingBox: [write(area.southWest), write(area.northEast)] } : {};
}
