import { parseJson } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readObject, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { type Failure, isRefusal } from "../../connection/Failure.ts";
import { saveText } from "../../device/saveText.ts";
import {
  EMPTY_SET,
  readSelectionSet,
  type SelectionSet,
  selectionSetFields,
} from "../selectionSet.ts";
import { toKeyedFilters } from "../selections.ts";
import { sendFilterSetRequest } from "../sendFilterSetRequest.ts";
import {
  isSameSetName,
  readSavedSetId,
  readSavedSets,
  type SavedFilterSet,
} from "./readSavedSets.ts";

const FAILURE_TEXTS = {
  load: "FILTER_SET_LOAD_ERROR",
  delete: "FILTER_SET_DELETE_ERROR",
  rename: "FILTER_SET_RENAME_ERROR",
  save: "FILTER_SET_SAVE_ERROR",
} as const;

/** The storage key of the latest list of sets. Other tabs read it when it changes. */
const LATEST_LIST_KEY = "changedFilterSets";

const readStoredList = readObject({ of: readText, list: readSavedSets });

/** The filter sets that the user has saved at the server. */
export class SavedFilterSets {
  readonly #app: App;
  list: readonly SavedFilterSet[];
  /** The name of the filter set that was loaded or saved last. */
  lastUsedName: string | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    this.list = readSavedSets(app.session.response?.userFilterSets) ?? [];
    observeFields(this);
    const { visit } = app.session;
    const follow = (key: string) => key === LATEST_LIST_KEY && this.#readListFromOtherTab();
    if (visit) app.device.textStorageChanges.on("changed", follow, visit.ended);
  }

  /** Does nothing if the answer contains no list. */
  updateListFrom(data: unknown): void {
    const list = readSavedSets(data);
    if (!list) return;
    this.list = list;
    this.lastUsedName = undefined;
  }

  findByName(name: string): SavedFilterSet | undefined {
    return this.list.find((set) => isSameSetName(set.name, name));
  }

  /**
   * Whether there is a set with this name. Also asks the server, because the set may have been saved on
   * another device. If there is no answer, shows a message and returns undefined.
   */
  async isNameTaken(name: string): Promise<boolean | undefined> {
    if (this.findByName(name)) return true;
    const isSaved = await this.#checkExists({ name });
    if (typeof isSaved === "boolean") return isSaved;
    this.#showFailure("save", isSaved);
    return undefined;
  }

  /** Overwrites the set that has this name, if there is one. */
  async save(name: string, selections: SelectionSet): Promise<boolean> {
    const before = this.findByName(name);
    const fields = {
      // Without an id, the server identifies the set by its exact name.
      filterSetName: before && before.id === undefined ? before.name : name,
      filterSetId: before?.id ?? -1,
      dashboardId: this.#dashboardId,
      ...selectionSetFields(selections, this.#app.features),
    };
    const answer = await sendFilterSetRequest(this.#app, fields, { isIrreversible: true });
    if (!answer.ok) return this.#showFailure("save", answer);
    this.lastUsedName = name;
    const answered = readSavedSetId(answer.data);
    if (!before) this.#setListInAllTabs([...this.list, { name, ...answered }]);
    // Use the id in the answer. If the filter set was deleted on another device, the server has created it
    // again with a new id.
    else
      this.#setListInAllTabs(
        this.list.map((set) => (set === before ? { ...set, ...answered } : set)),
      );
    return true;
  }

  /** If the set can't be loaded, shows a message and returns undefined. */
  async load(set: SavedFilterSet): Promise<SelectionSet | undefined> {
    const answer = await this.#requestSet(set);
    const selections = answer.ok ? readSelectionSet(answer.data, this.#filterKeysById) : undefined;
    if (selections) this.lastUsedName = set.name;
    else this.#showFailure("load", answer.ok ? undefined : answer);
    return selections;
  }

  /** Returns whether the set was renamed. Asks the user first if another set would be overwritten. */
  async rename(set: SavedFilterSet, newName: string): Promise<boolean> {
    const { messages, texts } = this.#app;
    let answer = await this.#requestRename(set, newName);
    if (!answer.ok && answer.message === "duplicate") {
      if (!(await messages.confirm("", texts.FILTER_SET_CONFIRM_OVERWRITE))) return false;
      answer = await this.#requestRename(set, newName, { isReplace: true });
    }
    if (!answer.ok) return this.#showFailure("rename", answer);
    const { userFilterSets } = (answer.data ?? {}) as { readonly userFilterSets?: unknown };
    if (userFilterSets) this.updateListFrom(userFilterSets);
    else this.#renameInList(set, newName);
    this.#setListInAllTabs(this.list);
    return true;
  }

  async delete(set: SavedFilterSet): Promise<void> {
    const identifyingFields = this.#identifyingFields({ deletedFilterSetId: set.id ?? -1 });
    const fields = { deletedFilterSetName: set.name, ...identifyingFields };
    const answer = await sendFilterSetRequest(this.#app, fields, { isIrreversible: true });
    // If the set no longer exists, treat it as deleted. Don't check this with a server that is failing,
    // because it would not find the set either.
    const mayBeDeleted = !answer.ok && answer.message !== "" && answer.status < 500;
    const isDeleted = answer.ok || (mayBeDeleted && (await this.#checkExists(set)) === false);
    if (!isDeleted) return void this.#showFailure("delete", answer);
    this.#setListInAllTabs(this.list.filter(({ name }) => name !== set.name));
    if (this.lastUsedName === set.name) this.lastUsedName = undefined;
  }

  /**
   * Whether the server has this filter set. If a failure leaves this unknown, returns the failure. For a
   * missing set, some servers send an empty one, and others an error page with the status 500.
   */
  async #checkExists(set: SavedFilterSet): Promise<boolean | Failure> {
    const answer = await this.#requestSet(set);
    if (!answer.ok) {
      const isMissing = isRefusal(answer) && (answer.data !== null || answer.status === 500);
      return isMissing ? false : answer;
    }
    const { selections, date, equiv } = readSelectionSet(answer.data) ?? EMPTY_SET;
    return Object.keys(selections).length > 0 || Boolean(date || equiv);
  }

  #requestSet({ id = -1, name }: SavedFilterSet) {
    const fields = { filterSetName: name, ...this.#identifyingFields({ filterSetId: id }) };
    return sendFilterSetRequest(this.#app, fields, { isRepeatable: true });
  }

  #requestRename(set: SavedFilterSet, newFilterSetName: string, more: { isReplace?: true } = {}) {
    const identifyingFields = this.#identifyingFields({ filterSetId: set.id ?? -1 });
    const fields = { filterSetName: set.name, newFilterSetName, ...identifyingFields, ...more };
    const undo = { filterSetName: newFilterSetName, newFilterSetName: set.name };
    // `undo` restores the old name. This is impossible if the renaming has overwritten another set.
    return sendFilterSetRequest(
      this.#app,
      fields,
      more.isReplace ? { isIrreversible: true } : { undo },
    );
  }

  #renameInList(set: SavedFilterSet, name: string): void {
    this.list = this.list
      .filter((other) => other.name === set.name || !isSameSetName(other.name, name))
      .map((other) => (other.name === set.name ? { ...other, name } : other));
    if (this.lastUsedName === set.name) this.lastUsedName = name;
  }

  #setListInAllTabs(list: readonly SavedFilterSet[]): void {
    this.list = list;
    const { device, session } = this.#app;
    saveText(
      device.textStorage,
      LATEST_LIST_KEY,
      JSON.stringify({ of: session.visit?.name, list }),
    );
  }

  #readListFromOtherTab(): void {
    const { device, session } = this.#app;
    const { of, list } =
      readStoredList(parseJson(device.textStorage.getItem(LATEST_LIST_KEY) ?? "")) ?? {};
    if (list && of === session.visit?.name) this.list = list;
  }

  /**
   * The fields that identify a set together with its name. On servers without `globalFilterSets`, each set
   * belongs to a dashboard.
   */
  #identifyingFields(ids: { readonly [field: string]: number }) {
    const isKeyed = this.#app.features.hasFeature("globalFilterSets");
    return isKeyed ? ids : { dashboardId: this.#dashboardId };
  }

  get #filterKeysById() {
    const { dashboards, features } = this.#app;
    const keyed = toKeyedFilters(dashboards.current?.filters ?? [], features);
    return Object.fromEntries(keyed.map(([key, { filterKey }]) => [key, filterKey]));
  }

  get #dashboardId(): string | undefined {
    return this.#app.dashboards.current?.description.id;
  }

  /**
   * Shows that an operation has failed. A failure with an empty message is ignored, because the user need not
   * know about it.
   */
  #showFailure(operation: keyof typeof FAILURE_TEXTS, failed?: Failure): false {
    if (failed?.message !== "") {
      const { messages, texts } = this.#app;
      void messages.alert("", `${texts[FAILURE_TEXTS[operation]]} ${texts.UPDATE_HINT}`);
    }
    return false;
  }
}
