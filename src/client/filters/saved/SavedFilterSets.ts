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
import { filterEntries } from "../selections.ts";
import { sendFilterSetRequest } from "../sendFilterSetRequest.ts";
import { isSameName, readSavedSetId, readSavedSets, type SavedFilterSet } from "./readSavedSets.ts";

const FAILURE_TEXTS = {
  load: "Could not load the selected filter set.",
  delete: "Could not delete the selected filter set.",
  rename: "Could not rename the selected filter set.",
  save: "Could not create the specified filter set.",
};
const UPDATE_HINT = "Please ensure you are running the latest version of the mobile app.";

/** The storage key of the latest list of sets. Other tabs read it when it changes. */
const CHANGED_KEY = "changedFilterSets";

const readStoredList = readObject({ of: readText, list: readSavedSets });

/** The filter sets that the user has saved at the server. */
export class SavedFilterSets {
  readonly #app: App;
  list: readonly SavedFilterSet[];
  /** The name of the set that was loaded or saved last. */
  openedName: string | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    this.list = readSavedSets(app.session.response?.userFilterSets) ?? [];
    observeFields(this);
    const { visit } = app.session;
    const follow = (key: string) => key === CHANGED_KEY && this.#readChangedList();
    if (visit) app.device.textStorageChanges.on("changed", follow, visit.ended);
  }

  /** Does nothing if the answer contains no list. */
  replaceList(given: unknown): void {
    const list = readSavedSets(given);
    if (!list) return;
    this.list = list;
    this.openedName = undefined;
  }

  find(name: string): SavedFilterSet | undefined {
    return this.list.find((set) => isSameName(set.name, name));
  }

  /**
   * Whether there is a set with this name. Also asks the server, because the set may have been saved on
   * another device. If there is no answer, shows a message and returns undefined.
   */
  async isTaken(name: string): Promise<boolean | undefined> {
    if (this.find(name)) return true;
    const isKept = await this.#checkExists({ name });
    if (typeof isKept === "boolean") return isKept;
    this.#showFailure("save", isKept);
    return undefined;
  }

  /** Overwrites the set that has this name, if there is one. */
  async save(name: string, selections: SelectionSet): Promise<boolean> {
    const before = this.find(name);
    const fields = {
      // Without an id, the server identifies the set by its exact name.
      filterSetName: before && before.id === undefined ? before.name : name,
      filterSetId: before?.id ?? -1,
      dashboardId: this.#dashboardId,
      ...selectionSetFields(selections, this.#app.features),
    };
    const answer = await sendFilterSetRequest(this.#app, fields, { isFinal: true });
    if (!answer.ok) return this.#showFailure("save", answer);
    this.openedName = name;
    const answered = readSavedSetId(answer.data);
    if (!before) this.#setList([...this.list, { name, ...answered }]);
    // If the set was deleted on another device, the server has created it again with a new id.
    else this.#setList(this.list.map((set) => (set === before ? { ...set, ...answered } : set)));
    return true;
  }

  /** If the set can't be loaded, shows a message and returns undefined. */
  async load(set: SavedFilterSet): Promise<SelectionSet | undefined> {
    const answer = await this.#requestSet(set);
    const selections = answer.ok ? readSelectionSet(answer.data, this.#keyTexts) : undefined;
    if (selections) this.openedName = set.name;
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
    if (userFilterSets) this.replaceList(userFilterSets);
    else this.#renameInList(set, newName);
    this.#setList(this.list);
    return true;
  }

  async delete(set: SavedFilterSet): Promise<void> {
    const place = this.#identifyingFields({ deletedFilterSetId: set.id ?? -1 });
    const fields = { deletedFilterSetName: set.name, ...place };
    const answer = await sendFilterSetRequest(this.#app, fields, { isFinal: true });
    // The set may already be gone: deleted on another device, or by an earlier request whose answer was lost.
    // Don't check this with a server that is failing, because it would not find the set either.
    const canBeGone = !answer.ok && answer.message !== "" && answer.status < 500;
    const isGone = answer.ok || (canBeGone && (await this.#checkExists(set)) === false);
    if (!isGone) return void this.#showFailure("delete", answer);
    this.#setList(this.list.filter(({ name }) => name !== set.name));
    if (this.openedName === set.name) this.openedName = undefined;
  }

  /**
   * Returns the failure if the answer doesn't say whether the set exists. If it doesn't exist, some servers
   * send an empty set, and others an error page with the status 500.
   */
  async #checkExists(set: SavedFilterSet): Promise<boolean | Failure> {
    const answer = await this.#requestSet(set);
    if (!answer.ok) {
      const isTold = isRefusal(answer) && (answer.data !== null || answer.status === 500);
      return isTold ? false : answer;
    }
    const { chosen, date, equiv } = readSelectionSet(answer.data) ?? EMPTY_SET;
    return Object.keys(chosen).length > 0 || Boolean(date || equiv);
  }

  #requestSet({ id = -1, name }: SavedFilterSet) {
    const fields = { filterSetName: name, ...this.#identifyingFields({ filterSetId: id }) };
    return sendFilterSetRequest(this.#app, fields, { isRepeatable: true });
  }

  #requestRename(set: SavedFilterSet, newFilterSetName: string, more: { isReplace?: true } = {}) {
    const place = this.#identifyingFields({ filterSetId: set.id ?? -1 });
    const fields = { filterSetName: set.name, newFilterSetName, ...place, ...more };
    const undo = { filterSetName: newFilterSetName, newFilterSetName: set.name };
    // If another set was overwritten, the renaming can't be undone.
    return sendFilterSetRequest(this.#app, fields, more.isReplace ? { isFinal: true } : { undo });
  }

  #renameInList(set: SavedFilterSet, name: string): void {
    this.list = this.list
      .filter((other) => other.name === set.name || !isSameName(other.name, name))
      .map((other) => (other.name === set.name ? { ...other, name } : other));
    if (this.openedName === set.name) this.openedName = name;
  }

  #setList(list: readonly SavedFilterSet[]): void {
    this.list = list;
    const { device, session } = this.#app;
    saveText(device.textStorage, CHANGED_KEY, JSON.stringify({ of: session.visit?.name, list }));
  }

  #readChangedList(): void {
    const { device, session } = this.#app;
    const { of, list } =
      readStoredList(parseJson(device.textStorage.getItem(CHANGED_KEY) ?? "")) ?? {};
    if (list && of === session.visit?.name) this.list = list;
  }

  /** On servers without `globalFilterSets`, sets belong to a dashboard and are identified by their names. */
  #identifyingFields(ids: { readonly [field: string]: number }) {
    const isKeyed = this.#app.features.hasFeature("globalFilterSets");
    return isKeyed ? ids : { dashboardId: this.#dashboardId };
  }

  get #keyTexts() {
    const { dashboards, features } = this.#app;
    const keyed = filterEntries(dashboards.current?.filters ?? [], features);
    return Object.fromEntries(keyed.map(([key, { keyText }]) => [key, keyText]));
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
      void this.#app.messages.alert("", `${FAILURE_TEXTS[operation]} ${UPDATE_HINT}`);
    }
    return false;
  }
}
