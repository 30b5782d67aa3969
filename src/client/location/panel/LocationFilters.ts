import type { JsonObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import { FilterEditor } from "../../filters/FilterEditor.ts";
import type { SendFilterRequest } from "../../filters/memberLoaders.ts";
import { partialSelectionsToJson } from "../../filters/selections.ts";
import { Filter, type FilterMember } from "../../widgets/Filter.ts";

/** The page of the panel that shows the members of one filter. */
export class LocationFilterPage implements PanelPage {
  readonly name = "filterCollection";
  readonly editor: FilterEditor;
  readonly #closePage: () => void;

  constructor(editor: FilterEditor, closePage: () => void) {
    this.editor = editor;
    this.#closePage = closePage;
  }

  get isChanged(): boolean {
    return this.editor.isChanged;
  }

  /** Closing this page always returns to the list of filters, and keeps the selected members. */
  readonly changesOnDismiss = async (): Promise<boolean> => {
    this.#closePage();
    return false;
  };

  discardChanges(): void {
    this.editor.discardChanges();
  }
}

/**
 * The filters that narrow the search for locations. The user's selections are stored for further searches.
 */
export class LocationFilters {
  readonly #app: App;
  editors: readonly FilterEditor[] = [];
  /** The filters have changed since the last search. */
  isOutdated = false;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get activeCount(): number {
    return this.editors.filter(({ picker }) => picker.selection.members.length > 0).length;
  }

  /** The selected members of all filters, in the format of a search request. */
  get serializedSelections(): string {
    const stored = Object.entries(this.#app.user.locationFilters ?? {});
    const codes = stored.map(([key, members]) => [key, members.map(({ value }) => value)]);
    return JSON.stringify({ dimension: Object.fromEntries(codes) });
  }

  /**
   * Shows the filters that the server offers for locations, with the user's stored selections. If the server
   * no longer offers a filter, deletes its selection, because the user could neither see nor change it.
   * Returns true in this case.
   */
  setFilters(items: readonly JsonObject[] = []): boolean {
    const { entrance, user } = this.#app;
    const { locationFilters = {} } = user;
    const filters = items
      .map((item) => new Filter(item))
      .filter(({ isMemberFilter, hasOldFormat }) => isMemberFilter && hasOldFormat);
    this.editors = filters.map((filter) =>
      this.#createEditor(
        filter.withMembers(locationFilters[filter.filterKey] ?? selectedMembersOf(filter)),
      ),
    );
    const offered = new Set(filters.map(({ filterKey }) => filterKey));
    const chosen = Object.entries(locationFilters);
    const left = chosen.filter(([key]) => offered.has(key));
    if (left.length === chosen.length) return false;
    void entrance.userStore.update({ locationFilters: Object.fromEntries(left) });
    return true;
  }

  /** Stores the members that the user has selected on the page of a filter. */
  storeSelection(editor: FilterEditor): void {
    if (!editor.isChanged) return;
    const [changed] = editor.editedVersionOf(editor.filter);
    if (!changed) return;
    const { entrance, user } = this.#app;
    void entrance.userStore.update({
      locationFilters: { ...user.locationFilters, [changed.filterKey]: changed.chosenMembers },
    });
    // Find the filter again, because a search may have replaced all filters while the page was open.
    this.editors = this.editors.map((each) =>
      each.filter.isSameAs(changed) ? this.#createEditor(changed) : each,
    );
    this.isOutdated = true;
  }

  #createEditor(filter: Filter): FilterEditor {
    const { features, texts } = this.#app;
    const sendRequest = this.#createRequestSender(filter);
    const findOwner = () => ({ widgetId: undefined, exploredWidgetId: undefined, filters: [] });
    const editor = new FilterEditor(filter, {
      texts,
      features,
      isReadOnly: false,
      sendRequest,
      findOwner,
    });
    editor.picker.header.canSearch = true;
    // Filters for locations can only include members, not exclude them.
    editor.picker.isExcluded = undefined;
    return editor;
  }

  /**
   * Requests about the filters for locations don't depend on a dashboard. They identify these filters by
   * their key and dimension, and contain only the selected members.
   */
  #createRequestSender({ filterKey }: Filter): SendFilterRequest {
    return (fields, signal) => {
      const filters = this.editors.map(({ filter }) => filter);
      const selections = partialSelectionsToJson(filters, this.#app.features);
      return this.#app.dashboards.requestWithContext(
        {
          resource: "dashboard",
          ...fields,
          filterId: undefined,
          useDefaultDashboard: true,
          filterKeyDimension: filterKey,
          filterSelections: encodeURIComponent(JSON.stringify(selections)),
        },
        { mask: false, isRepeatable: true, signal },
      );
    };
  }
}

/** Servers either list the selected members separately, or mark them among all members. */
function selectedMembersOf({ options = [], selectedOptions }: Filter): readonly FilterMember[] {
  if (selectedOptions) return selectedOptions;
  return options.flatMap((option) => {
    const { name = "", selected = false, value = null } = typeof option === "object" ? option : {};
    return selected && value !== null ? [{ name, value }] : [];
  });
}
