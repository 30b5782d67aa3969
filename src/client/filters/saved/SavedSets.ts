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

/** Another page of the client, such as a browser's tab, finds here what has become of the sets. */
const CHANGED_KEY = "changedFilterSets";

const readNews = readObject({ of: readText, list: readSavedSets });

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
    const { visit } = app.session;
    const follow = (key: string) => key === CHANGED_KEY && this.#follow();
    if (visit) app.device.textChanges.on("changed", follow, visit.ended);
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

  /**
   * Asks the server about a name that seems new: a set can have been made on another device. Undefined
   * without an answer, of which the user has been told.
   */
  async isTaken(name: string): Promise<boolean | undefined> {
    if (this.find(name)) return true;
    const isKept = await this.#findOut({ name });
    if (typeof isKept === "boolean") return isKept;
    this.#tell("save", isKept);
    return undefined;
  }

  /** Takes the place of the set that has this name already. */
  async save(name: string, selections: SelectionSet): Promise<boolean> {
    const before = this.find(name);
    const fields = {
      // Without an id, the server knows it by its name alone, to the letter.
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
    // The server has made it anew if it was deleted on another device.
    else this.#change(this.list.map((set) => (set === before ? { ...set, ...answered } : set)));
    return true;
  }

  /** Undefined if it can't be loaded. The user has been told. */
  async load(set: SavedSet): Promise<SelectionSet | undefined> {
    const answer = await this.#askFor(set);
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
    this.#change(this.list);
    return true;
  }

  async delete(set: SavedSet): Promise<void> {
    const place = this.#place({ deletedFilterSetId: set.id ?? -1 });
    const fields = { deletedFilterSetName: set.name, ...place };
    const answer = await askFilterSets(this.#app, fields, { isFinal: true });
    // It may be gone already: deleted on another device, or by a question whose answer was lost. A server
    // in trouble would not find it either.
    const canBeGone = !answer.ok && answer.message !== "" && answer.status < 500;
    const isGone = answer.ok || (canBeGone && (await this.#findOut(set)) === false);
    if (!isGone) return void this.#tell("delete", answer);
    this.#change(this.list.filter(({ name }) => name !== set.name));
    if (this.openedName === set.name) this.openedName = undefined;
  }

  /**
   * Whether the server has it. What is no answer of that server tells nothing. Of a set that isn't there, some
   * servers send an empty one, and some the page of their own failure.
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
    // Nothing brings back the one that was replaced, and its name could be taken for the new one.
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

  /** Without keys for filters, sets are kept with their dashboard, and known by their names. */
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
