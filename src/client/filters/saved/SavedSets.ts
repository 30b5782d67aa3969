import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { Failure } from "../../connection/Connection.ts";
import { askFilterSets } from "../askFilterSets.ts";
import { readSelectionSet, type SelectionSet, setFields } from "../selectionSet.ts";
import { listKeyed } from "../selections.ts";
import { isSameName, readAnsweredId, readSavedSets, type SavedSet } from "./readSavedSets.ts";

const TROUBLE = {
  load: "Could not load the selected filter set.",
  delete: "Could not delete the selected filter set.",
  rename: "Could not rename the selected filter set.",
  save: "Could not create the specified filter set.",
};
const LATEST = "Please ensure you are running the latest version of the mobile app.";

/** The filter sets that the user keeps at the server. */
export class SavedSets {
  readonly #app: App;
  list: readonly SavedSet[];
  /** The one that was loaded or saved last. */
  openedName: string | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    this.list = readSavedSets(app.session.response?.userFilterSets) ?? [];
    observeFields(this);
  }

  /** Takes over the list that an answer brings. */
  refill(given: unknown): void {
    const list = readSavedSets(given);
    if (!list) return;
    this.list = list;
    this.openedName = undefined;
  }

  find(name: string): SavedSet | undefined {
    return this.list.find((set) => isSameName(set.name, name));
  }

  /** Takes the place of the set that has this name already. */
  async save(name: string, selections: SelectionSet): Promise<boolean> {
    const before = this.find(name);
    const answer = await askFilterSets(this.#app, {
      filterSetName: name,
      filterSetId: before?.id ?? -1,
      dashboardId: this.#dashboardId,
      ...setFields(selections, this.#app.features),
    });
    if (!answer.ok) return this.#tell("save", answer);
    this.openedName = name;
    if (!before) this.list = [...this.list, { name, ...readAnsweredId(answer.data) }];
    return true;
  }

  /** Undefined if it can't be loaded. The user has been told. */
  async load(set: SavedSet): Promise<SelectionSet | undefined> {
    const answer = await askFilterSets(this.#app, {
      filterSetName: set.name,
      ...this.#place({ filterSetId: set.id ?? -1 }),
    });
    const selections = answer.ok ? readSelectionSet(answer.data, this.#keyTexts) : undefined;
    if (selections) this.openedName = set.name;
    else this.#tell("load", answer.ok ? undefined : answer);
    return selections;
  }

  /** Asks before another set loses its name. Gives true when the set has the new one. */
  async rename(set: SavedSet, newName: string): Promise<boolean> {
    const { messages, texts } = this.#app;
    let answer = await this.#askToRename(set, newName);
    if (!answer.ok && answer.message === "duplicate") {
      if (!(await messages.confirm("", texts.FILTER_SET_CONFIRM_OVERWRITE))) return false;
      answer = await this.#askToRename(set, newName, { isReplace: true });
    }
    if (!answer.ok) return this.#tell("rename", answer);
    const { userFilterSets } = (answer.data ?? {}) as { readonly userFilterSets?: unknown };
    if (userFilterSets) this.refill(userFilterSets);
    else this.#takeName(set, newName);
    return true;
  }

  async delete(set: SavedSet): Promise<void> {
    const answer = await askFilterSets(this.#app, {
      deletedFilterSetName: set.name,
      ...this.#place({ deletedFilterSetId: set.id ?? -1 }),
    });
    if (!answer.ok) return void this.#tell("delete", answer);
    this.list = this.list.filter(({ name }) => name !== set.name);
    if (this.openedName === set.name) this.openedName = undefined;
  }

  #askToRename(set: SavedSet, newFilterSetName: string, more: { isReplace?: true } = {}) {
    return askFilterSets(this.#app, {
      filterSetName: set.name,
      newFilterSetName,
      ...this.#place({ filterSetId: set.id ?? -1 }),
      ...more,
    });
  }

  #takeName(set: SavedSet, name: string): void {
    this.list = this.list
      .filter((other) => other.name === set.name || !isSameName(other.name, name))
      .map((other) => (other.name === set.name ? { ...other, name } : other));
    if (this.openedName === set.name) this.openedName = name;
  }

  /** Older servers keep sets with their dashboard, and know them by their names. */
  #place(ids: { readonly [field: string]: number }) {
    const isKeyed = this.#app.features.hasFeature("globalFilterSets");
    return isKeyed ? ids : { dashboardId: this.#dashboardId };
  }

  get #keyTexts() {
    const { dashboards, features } = this.#app;
    const keyed = listKeyed(dashboards.current?.filters ?? [], features);
    return Object.fromEntries(keyed.map(([key, { keyText }]) => [key, keyText]));
  }

  get #dashboardId(): string | undefined {
    return this.#app.dashboards.current?.description.id;
  }

  /** A failure without a message is none that the user should hear of. */
  #tell(operation: keyof typeof TROUBLE, failed?: Failure): false {
    if (failed?.message !== "") {
      void this.#app.messages.alert("", `${TROUBLE[operation]} ${LATEST}`);
    }
    return false;
  }
}
