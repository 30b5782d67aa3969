import type { JsonObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import type { AskServer } from "../../filters/askForMembers.ts";
import { FilterChoice } from "../../filters/FilterChoice.ts";
import { writePartialSelections } from "../../filters/selections.ts";
import { Filter, type FilterMember } from "../../widgets/Filter.ts";

/** The page of the panel that shows the members of one filter. */
export class LocationFilterPage implements PanelPage {
  readonly name = "filterCollection";
  readonly choice: FilterChoice;
  readonly #leave: () => void;

  constructor(choice: FilterChoice, leave: () => void) {
    this.choice = choice;
    this.#leave = leave;
  }

  get isChanged(): boolean {
    return this.choice.isChanged;
  }

  /** Closing this page always returns to the list of filters, and keeps the selected members. */
  readonly onDismiss = async (): Promise<boolean> => {
    this.#leave();
    return false;
  };

  discardChanges(): void {
    this.choice.discardChanges();
  }
}

/**
 * The filters that narrow the search for locations. The user's selections are stored for further searches.
 */
export class LocationFilters {
  readonly #app: App;
  choices: readonly FilterChoice[] = [];
  /** The filters have changed since the last search. */
  isOutdated = false;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get activeCount(): number {
    return this.choices.filter(({ picker }) => picker.selection.members.length > 0).length;
  }

  /** The selected members of all filters, in the format of a search request. */
  get selections(): string {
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
    this.choices = filters.map((filter) =>
      this.#createChoice(
        filter.withMembers(locationFilters[filter.keyText] ?? selectedMembersOf(filter)),
      ),
    );
    const offered = new Set(filters.map(({ keyText }) => keyText));
    const chosen = Object.entries(locationFilters);
    const left = chosen.filter(([key]) => offered.has(key));
    if (left.length === chosen.length) return false;
    void entrance.userStore.update({ locationFilters: Object.fromEntries(left) });
    return true;
  }

  /** Stores the members that the user has selected on the page of a filter. */
  saveSelection(choice: FilterChoice): void {
    if (!choice.isChanged) return;
    const [changed] = choice.applyTo(choice.filter);
    if (!changed) return;
    const { entrance, user } = this.#app;
    void entrance.userStore.update({
      locationFilters: { ...user.locationFilters, [changed.keyText]: changed.chosenMembers },
    });
    // A search may have replaced all filters while the page was open.
    this.choices = this.choices.map((each) =>
      each.filter.isSameAs(changed) ? this.#createChoice(changed) : each,
    );
    this.isOutdated = true;
  }

  #createChoice(filter: Filter): FilterChoice {
    const { features, texts } = this.#app;
    const ask = this.#createRequestSender(filter);
    const findOwner = () => ({ widgetId: undefined, exploredWidgetId: undefined, filters: [] });
    const choice = new FilterChoice(filter, {
      texts,
      features,
      isReadOnly: false,
      ask,
      findOwner,
    });
    choice.picker.header.allowSearch = true;
    // Filters for locations can only include members, not exclude them.
    choice.picker.isExcluded = undefined;
    return choice;
  }

  /**
   * These filters belong to no dashboard. Requests identify them by their key and dimension, and contain only
   * the selected members.
   */
  #createRequestSender({ keyText }: Filter): AskServer {
    return (fields, signal) => {
      const filters = this.choices.map(({ filter }) => filter);
      const selections = writePartialSelections(filters, this.#app.features);
      return this.#app.dashboards.requestData(
        {
          resource: "dashboard",
          ...fields,
          filterId: undefined,
          useDefaultDashboard: true,
          filterKeyDimension: keyText,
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
