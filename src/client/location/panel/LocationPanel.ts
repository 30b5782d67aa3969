import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { SearchHeader, type SearchSettings } from "../../../shared/ui/headers/SearchHeader.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { LocationDistance, StoredLocation } from "../../connection/User.ts";
import type { Position } from "../../device/Device.ts";
import type { FilterEditor } from "../../filters/FilterEditor.ts";
import { type MapLocation, readLocationSearchAnswer } from "../MapLocation.ts";
import { LocationFilterPage, LocationFilters } from "./LocationFilters.ts";
import { LocationList } from "./LocationList.ts";
import { type Area, LocationMapState } from "./LocationMapState.ts";

/**
 * - "off": the user has not turned the location service on yet.
 * - "waiting": for the user's position, or for the server.
 * - "failed": the user can try again, and can still change the previous selection.
 */
type SearchPhase = "off" | "waiting" | "found" | "failed";

/** The panel in which the user searches and selects locations. A new one is created each time it opens. */
export class LocationPanel implements PanelPage {
  readonly #app: App;
  readonly #onApply: (places: readonly StoredLocation[]) => void;
  readonly #latestRequest = new LatestRequest();
  /**
   * Whether the map has already moved to show all locations within the current distance. Afterwards, only the
   * user moves it.
   */
  #hasFittedMap = false;
  readonly name = "locationPanel";
  readonly changesOnDismiss = "drop";
  readonly panel = new Panel(this);
  readonly header: SearchHeader;
  readonly list: LocationList;
  readonly filters: LocationFilters;
  /** Undefined if the server offers no map. */
  readonly map: LocationMapState | undefined;
  tab: "locations" | "filters" = "locations";
  phase: SearchPhase = "off";
  failureMessage = "";
  /** Whether the map is visible instead of the list. Not used on large screens, which show both. */
  isMapShown = false;
  userPosition: Position | undefined = undefined;
  distance: LocationDistance | undefined = undefined;
  hasNewDistance = false;

  constructor(
    app: App,
    selected: readonly StoredLocation[],
    onApply: (places: readonly StoredLocation[]) => void,
  ) {
    this.#app = app;
    this.#onApply = onApply;
    this.header = new SearchHeader(() => app.texts, app.texts.IDS_LOCATION);
    this.header.canSearch = false;
    this.list = new LocationList(selected, app.locations.panel?.list.sorting);
    this.filters = new LocationFilters(app);
    const { mapLayers } = app.locations;
    this.map = mapLayers && new LocationMapState(mapLayers);
    observeFields(this);
    this.header.events.on("searchentered", (_, text) => this.#startTextSearch(text));
    this.header.events.on("searchcleared", () => this.#endTextSearch());
  }

  get isChanged(): boolean {
    return this.list.isChanged || this.hasNewDistance;
  }

  /** Ends a search first. If the panel closed at once, the selection would be lost. */
  get backAction(): (() => void) | undefined {
    return this.header.phase === "results" ? this.header.clearSearch : undefined;
  }

  /**
   * Whether the panel contains a map. There is none if the server doesn't offer it, or if the client can't
   * find the user's position.
   */
  get hasMap(): boolean {
    const isSearching = this.phase === "waiting" || this.phase === "found";
    return this.map !== undefined && (isSearching || this.userPosition !== undefined);
  }

  get canApply(): boolean {
    if (this.phase === "off") return false;
    // Filters only narrow the search. On their tab, there is only something to apply if the selected
    // locations have changed.
    if (this.tab === "filters") return this.list.isChanged;
    return this.phase !== "failed" || this.list.locations.length > 0 || this.list.isChanged;
  }

  get selectableDistances(): readonly LocationDistance[] {
    const { selectableDistances } = this.#app.locations;
    return this.map?.hasFailedToLoad
      ? selectableDistances.filter(({ value }) => value > 0)
      : selectableDistances;
  }

  get distanceUnitText(): string {
    return this.#app.locations.distanceUnitText;
  }

  get baseUrl(): string {
    return this.#app.connection.baseUrl;
  }

  async locateUserAndSearch(): Promise<void> {
    const { device, locations, texts } = this.#app;
    if (!locations.isLocationServiceOn) return;
    this.phase = "waiting";
    const position = await device.position?.locate();
    if (!this.panel.isOpen) return;
    if (!position) return this.#showFailure(texts.LOCATION_TRACKING_ERROR_MESSAGE);
    this.userPosition = position;
    this.distance = this.#findInitialDistance();
    this.#updateSearchButton();
    await this.#searchLocations();
  }

  /** Searches for locations again. If the user's position is still unknown, determines it first. */
  searchAgain(): Promise<void> {
    return this.userPosition ? this.#searchLocations() : this.locateUserAndSearch();
  }

  turnOnLocationService(): void {
    void this.#app.locations.setLocationServiceOn(true);
    void this.locateUserAndSearch();
  }

  async showTab(tab: "locations" | "filters"): Promise<void> {
    this.tab = tab;
    this.#updateSearchButton();
    this.#updateHeader();
    if (tab === "locations" && this.filters.isOutdated) await this.#searchLocations();
  }

  openFilter(editor: FilterEditor): void {
    editor.resetAndLoadMembers();
    this.panel.openPage(new LocationFilterPage(editor, () => this.storeAndCloseFilter(editor)));
  }

  /** Stores the selected members of a filter, and returns to the list of filters. */
  storeAndCloseFilter(editor: FilterEditor): void {
    this.filters.storeSelection(editor);
    this.panel.showPreviousPage();
  }

  async searchWithinDistance(value: number): Promise<void> {
    const distance = this.selectableDistances.find((each) => each.value === value);
    if (!distance) return;
    this.distance = distance;
    this.hasNewDistance = true;
    // Show all locations within the new distance. With the distance 0, the client searches in the visible
    // area, so the map need not move.
    if (value > 0) this.#hasFittedMap = false;
    await this.#searchLocations();
  }

  /** Searches in the area to which the user has moved the map. */
  async searchVisibleArea(): Promise<void> {
    await (this.distance?.value === 0 ? this.#searchLocations() : this.searchWithinDistance(0));
  }

  /** Moves the map to the user's current position, and searches there. */
  async searchAroundUser(): Promise<void> {
    const position = await this.#app.device.position?.locate();
    if (!position || !this.panel.isOpen) return;
    this.userPosition = position;
    await (await this.map?.whenDrawn)?.moveTo(position);
    if (this.panel.isOpen) await this.#searchLocations({ includeFilters: true });
  }

  toggleMap(): void {
    this.isMapShown = !this.isMapShown;
  }

  /** Call after a long press on a pin. Selects or deselects its location, and shows the details. */
  toggleSelectedOnMap(hostCode: string): void {
    const location = this.list.findByCode(hostCode);
    if (location) this.list.toggleSelected(location);
    if (this.map) this.map.focusedCode = hostCode;
  }

  apply(): boolean {
    const { storeDistance } = this.#app.locations;
    if (this.distance) storeDistance(this.distance);
    this.#onApply(this.list.sortedSelection);
    return true;
  }

  /** Opens a location in the device's own app for maps. */
  openInMapsApp({ latitude, longitude, name }: MapLocation): void {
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
    const { selectableDistances, distanceUnit, searchedDistance } = this.#app.locations;
    const known = [searchedDistance, this.#app.user.locationDistance];
    const last = known.find((each) => each && each.unit === distanceUnit);
    return selectableDistances.find(({ value }) => value === last?.value) ?? selectableDistances[0];
  }

  /** Also requests the filters if there are none yet, because the first search may have failed. */
  async #searchLocations({
    includeFilters = this.filters.editors.length === 0,
  } = {}): Promise<void> {
    const { connection, locations } = this.#app;
    const signal = this.#latestRequest.nextSignal();
    const { userPosition } = this;
    if (!userPosition) return;
    this.phase = "waiting";
    this.map?.resetForSearch();
    const area = this.distance?.value === 0 ? (await this.map?.whenDrawn)?.visibleArea : undefined;
    if (signal.aborted || !this.panel.isOpen) return;
    // The distance 0 stands for the visible area of the map. Without a map, use the first other distance.
    if (!area && this.distance?.value === 0) [this.distance] = this.selectableDistances;
    const maxDistance = this.distance?.value ?? 0;
    locations.searchedDistance = this.distance;
    const options = {
      ...userPosition,
      distance: maxDistance,
      ...areaFields(area),
      ...this.#textSearchFields,
    };
    this.filters.isOutdated = false;
    const answer = await connection.requestData(
      {
        resource: "location",
        action: "getLocations",
        includeFilters,
        lazyLoadFilters: true,
        searchOptions: JSON.stringify(options),
        selections: this.filters.serializedSelections,
      },
      { mask: false, isRepeatable: true, signal },
    );
    if (signal.aborted || !this.panel.isOpen) return;
    const found = readLocationSearchAnswer(answer.data) ?? {};
    if (!answer.ok || found.errorMessage)
      return this.#showFailure(found.errorMessage || this.#app.texts.LOCATION_SEARCH_ERROR);
    // If the server no longer offers a filter, its selection was deleted. The answer still depends on it, so
    // search again.
    const isSelectionDeleted = includeFilters && this.filters.setFilters(found.filters);
    if (isSelectionDeleted) return this.#searchLocations();
    this.#showResults(found, maxDistance);
  }

  #showResults(
    answer: NonNullable<ReturnType<typeof readLocationSearchAnswer>>,
    maxDistance: number,
  ): void {
    const { entrance, user } = this.#app;
    const { keyName, members = [], ...figures } = answer;
    this.list.setResults(members, figures, maxDistance);
    if (this.map) this.map.mustShowAllLocations = !this.#hasFittedMap;
    this.#hasFittedMap = true;
    this.phase = "found";
    if (keyName === undefined || keyName === user.location?.geoKeyName) return;
    void entrance.userStore.update({ location: { ...user.location, geoKeyName: keyName } });
  }

  #showFailure(message: string): void {
    this.failureMessage = message;
    this.phase = "failed";
    this.list.showOnlySelected();
    if (this.tab === "filters") void this.showTab("locations");
  }

  #updateSearchButton(): void {
    this.header.canSearch = this.tab === "locations" && this.userPosition !== undefined;
  }

  /** The header shows the search text only on the tab with the locations. */
  #updateHeader(): void {
    const { texts } = this.#app;
    const search = this.tab === "locations" ? this.list.textSearch : undefined;
    this.header.phase = search ? "results" : "idle";
    this.header.title = search ? `${texts.SEARCH}: ${search.text}` : texts.IDS_LOCATION;
  }

  /** The search text and its settings as request fields. Empty if the client itself searches the list. */
  get #textSearchFields(): object {
    const { textSearch } = this.list;
    if (!textSearch || !this.#app.features.hasFeature("locationServerSearch")) return {};
    const { caseSensitive, searchType, viewBy } = textSearch.settings;
    return {
      searchText: textSearch.text,
      isBeginsWith: searchType === "start",
      isCaseSensitive: caseSensitive,
      isHostCodeSearch: viewBy === "1",
    };
  }

  #startTextSearch(text: string): boolean {
    if (text === "") return false;
    this.#setTextSearch({ text, settings: this.header.searchSettings });
    return true;
  }

  #endTextSearch(): void {
    this.header.title = this.#app.texts.IDS_LOCATION;
    if (this.list.textSearch) this.#setTextSearch(undefined);
  }

  #setTextSearch(search: { text: string; settings: SearchSettings } | undefined): void {
    this.list.textSearch = search;
    // If the server doesn't support text searches, the client searches the list. But after a failure, the
    // list is empty, so send the request again.
    const isForServer = this.#app.features.hasFeature("locationServerSearch");
    if (isForServer || this.phase === "failed") void this.searchAgain();
  }
}

function areaFields(area: Area | undefined): object {
  const write = ({ latitude, longitude }: Position) => ({ degLat: latitude, degLon: longitude });
  return area ? { boundingBox: [write(area.southWest), write(area.northEast)] } : {};
}
