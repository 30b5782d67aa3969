import { parseJson } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readObject, readText } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { type Failure, isRefusal } from "../../connection/Failure.ts";
import { keepText } from "../../device/keepText.ts";
import { askFilterSets } from "../askFilterSets.ts";
import { EMPTY_SET, readSelectionSet, type SelectionSet, setFields } from "../selectionSet.ts";
import { listKeyed } from "../selections.ts";
import { isSameName, readAnsweredId, readSavedSets, type SavedSet } from "./readSavedSets.ts";

const TROUBLE = {
  load: "Could not load the selected filter set.",
  delete: "Could not delete the selected filter set.",
  rename: "Could not rename the selected filter set.",
  save: "Could not create the specified filter set.",
};
const LATEST = "Please ensure you are running the latest version of the mobile app.";

/** The storage key of the latest list of sets. Other tabs read it when it changes. */
const CHANGED_KEY = "changedFilterSets";

const readNews = readObject({ of: readText, list: readSavedSets });

/** The filter sets that the user has saved at the server. */
export class SavedSets {
  readonly #app: App;
  list: readonly SavedSet[];
  /** The name of the set that was loaded or saved last. */
  openedName: string | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    this.list = readSavedSets(app.session.response?.userFilterSets) ?? [];
    observeFields(this);
    const { visit } = app.session;
    const follow = (key: string) => key === CHANGED_KEY && this.#follow();
    if (visit) app.device.textChanges.on("changed", follow, visit.ended);
  }

  /** Replaces the list with the one in an answer, if there is one. */
  refill(given: unknown): void {
    const list = readSavedSets(given);
    if (!list) return;
    this.list = list;
    this.openedName = undefined;
  }

  find(name: string): SavedSet | undefined {
    return this.list.find((set) => isSameName(set.name, name));
  }

  /**
   * Whether there is a set with this name. If the list doesn't contain it, asks the server, because the set
   * may have been saved on another device. If there is no answer, tells the user and returns undefined.
   */
  async isTaken(name: string): Promise<boolean | undefined> {
    if (this.find(name)) return true;
    const isKept = await this.#findOut({ name });
    if (typeof isKept === "boolean") return isKept;
    this.#tell("save", isKept);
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
      ...setFields(selections, this.#app.features),
    };
    const answer = await askFilterSets(this.#app, fields, { isFinal: true });
    if (!answer.ok) return this.#tell("save", answer);
    this.openedName = name;
    const answered = readAnsweredId(answer.data);
    if (!before) this.#change([...this.list, { name, ...answered }]);
    // If the set was deleted on another device, the server has created it again with a new id.
    else this.#change(this.list.map((set) => (set === before ? { ...set, ...answered } : set)));
    return true;
  }

  /** If the set can't be loaded, tells the user and returns undefined. */
  async load(set: SavedSet): Promise<SelectionSet | undefined> {
    const answer = await this.#askFor(set);
    const selections = answer.ok ? readSelectionSet(answer.data, this.#keyTexts) : undefined;
    if (selections) this.openedName = set.name;
    else this.#tell("load", answer.ok ? undefined : answer);
    return selections;
  }

  /** Returns whether the set was renamed. Asks the user first if another set would be overwritten. */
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
    this.#change(this.list);
    return true;
  }

  async delete(set: SavedSet): Promise<void> {
    const place = this.#place({ deletedFilterSetId: set.id ?? -1 });
    const fields = { deletedFilterSetName: set.name, ...place };
    const answer = await askFilterSets(this.#app, fields, { isFinal: true });
    // The set may already be gone: deleted on another device, or by an earlier request whose answer was lost.
    // Don't check this with a server that is failing, because it would not find the set either.
    const canBeGone = !answer.ok && answer.message !== "" && answer.status < 500;
    const isGone = answer.ok || (canBeGone && (await this.#findOut(set)) === false);
    if (!isGone) return void this.#tell("delete", answer);
    this.#change(this.list.filter(({ name }) => name !== set.name));
    if (this.openedName === set.name) this.openedName = undefined;
  }

  /**
   * Whether the server has this set. Returns the failure if the answer doesn't say so. If there is no such
   * set, some servers send an empty one, and others an error page with the status 500.
   */
  async #findOut(set: SavedSet): Promise<boolean | Failure> {
    const answer = await this.#askFor(set);
    if (!answer.ok) {
      const isTold = isRefusal(answer) && (answer.data !== null || answer.status === 500);
      return isTold ? false : answer;
    }
    const { chosen, date, equiv } = readSelectionSet(answer.data) ?? EMPTY_SET;
    return Object.keys(chosen).length > 0 || Boolean(date || equiv);
  }

  #askFor({ id = -1, name }: SavedSet) {
    const fields = { filterSetName: name, ...this.#place({ filterSetId: id }) };
    return askFilterSets(this.#app, fields, { isRepeatable: true });
  }

  #askToRename(set: SavedSet, newFilterSetName: string, more: { isReplace?: true } = {}) {
    const place = this.#place({ filterSetId: set.id ?? -1 });
    const fields = { filterSetName: set.name, newFilterSetName, ...place, ...more };
    const undo = { filterSetName: newFilterSetName, newFilterSetName: set.name };
    // If another set was overwritten, the renaming can't be undone.
    return askFilterSets(this.#app, fields, more.isReplace ? { isFinal: true } : { undo });
  }

  #takeName(set: SavedSet, name: string): void {
    this.list = this.list
      .filter((other) => other.name === set.name || !isSameName(other.name, name))
      .map((other) => (other.name === set.name ? { ...other, name } : other));
    if (this.openedName === set.name) this.openedName = name;
  }

  #change(list: readonly SavedSet[]): void {
    this.list = list;
    const { device, session } = this.#app;
    keepText(device.texts, CHANGED_KEY, JSON.stringify({ of: session.visit?.name, list }));
  }

  #follow(): void {
    const { device, session } = this.#app;
    const { of, list } = readNews(parseJson(device.texts.getItem(CHANGED_KEY) ?? "")) ?? {};
    if (list && of === session.visit?.name) this.list = list;
  }

  /** Without `globalFilterSets`, sets belong to a dashboard and are identified by their names. */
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

  /** Tells the user that an operation has failed, unless the failure has an empty message. */
  #tell(operation: keyof typeof TROUBLE, failed?: Failure): false {
    if (failed?.message !== "") {
      void this.#app.messages.alert("", `${TROUBLE[operation]} ${LATEST}`);
    }
    return false;
  }
}
