import {
  isObject,
  type JsonObject,
  parseJson,
  renameEntry,
  toObject,
} from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import { RecordStore } from "../../shared/core/RecordStore.ts";
import { type MapOf, readText } from "../../shared/core/readers.ts";
import {
  defineRecord,
  field,
  flag,
  json,
  number,
  text,
  unsaved,
} from "../../shared/core/records.ts";
import type { Device } from "../device/Device.ts";

export const LAYOUT_MODE = { NORMAL: 0, SINGLE: 1 } as const;
export type LayoutMode = (typeof LAYOUT_MODE)[keyof typeof LAYOUT_MODE];

/** What the client remembers about one data set of a server. */
export interface SavedDataSetSettings {
  readonly cssPath?: string | undefined;
  readonly loginFederationSupport?: string | undefined;
  /**
   * The last known rules for signing in to the data set. They apply while the server can't send its settings.
   */
  readonly biometricLogin?: string | undefined;
  readonly preventRootedDevices?: boolean | undefined;
  readonly lastLoginType?: "classic" | "federated";
  /**
   * The client must not sign in here automatically: the user has logged out, or another data set has replaced
   * this one.
   */
  readonly isLeft?: boolean;
}

/** A location with all fields that the server sent. Locations from links have only these two. */
export interface StoredLocation {
  readonly hostCode: string;
  readonly name?: string;
}

export interface LocationDistance {
  readonly text: string;
  /** The radius of the search. 0 if the user has searched the visible area of the map instead. */
  readonly value: number;
  readonly unit?: string;
}

/** Parts of the client that the user has not opened yet. The first visit to each opens its help page. */
export type UnexploredAreas = { readonly [area: string]: boolean };

/**
 * These settings are personal or change the user's figures. Therefore, they are stored for each user and data
 * set, and the next user of this device starts without them.
 */
const personalChoices = {
  useGlobalFilters: unsaved(flag(true)),
  showGlobalFilterPrompt: unsaved(flag(true)),
  enableLocationService: unsaved(flag()),
  /** The selected locations, by which all dashboards are filtered. */
  selectedLocations: unsaved(json<readonly StoredLocation[]>()),
  /** The radius of the last search for locations. */
  locationDistance: unsaved(json<LocationDistance>()),
  /** The members that limit the search for locations, for each key and dimension. */
  locationFilters: unsaved(
    json<MapOf<readonly { readonly name?: string; readonly value?: string }[]>>(),
  ),
  location: unsaved(json<{ readonly geoKeyName?: string }>()),
};
const PERSONAL_FIELDS = Object.keys(personalChoices) as (keyof typeof personalChoices)[];

/** What the client remembers about the user of this device. */
export class User extends defineRecord({
  serverSettings: json<{ readonly [key: string]: SavedDataSetSettings }>(),
  lockColumn: field((data): "on" | "auto" | "off" =>
    data === "on" || data === "off" ? data : "auto",
  ),
  theme: text("orvanelight"),
  serverIndex: number(),
  dataSetName: text(),
  userName: text(),
  userCredentialsStored: flag(),
  rememberMe: flag(),
  serverURL: text(),
  /** The last selected data set of each server, by the server's address. */
  dataSets: json<MapOf<{ readonly serverIndex: number; readonly dataSetName: string }>>(),
  unexploredAreas: json<UnexploredAreas>(),
  layoutMode: field(
    (data): LayoutMode => (data === LAYOUT_MODE.SINGLE ? LAYOUT_MODE.SINGLE : LAYOUT_MODE.NORMAL),
  ),
  ...personalChoices,
  /** The `personalChoices` of all users of this device, by the names of their visits. */
  choices: field((data): MapOf<unknown> => (isObject(data) ? data : {})),
}) {}

const LOGGED_FIELDS = ["serverURL", "userName"] as const;
const AREAS = ["home", "dashboard", "filters", "kman", "location", "scrollPan"];

const STORAGE_KEY = "userInfoKey";
/** The fields that name the server, data set and user of this tab. Other tabs may have other values. */
const SIGN_IN_FIELDS = ["serverURL", "serverIndex", "dataSetName", "userName"] as const;
const SIGN_IN_STORAGE_KEY = "place";

/**
 * Loads and stores the `User` of this device. All tabs share the stored record, so `save` writes only the
 * fields that have changed.
 */
export class UserStore {
  readonly user: User;
  /** The password, if an older version stored it in the record without encryption. Otherwise empty. */
  readonly olderPassword: string;
  readonly #records: RecordStore;
  readonly #device: Device;
  /** The record as this page last read or wrote it. */
  #lastSaved: JsonObject;
  /** The name of the visit whose choices apply. Undefined if no user is signed in. */
  #visitName: string | undefined;

  constructor(device: Device) {
    this.#device = device;
    this.#records = new RecordStore(device.textStorage, STORAGE_KEY);
    const [stored] = this.#records.readAll();
    // Ignore personal choices that older versions stored in the record itself, because they may be those of
    // another user.
    this.user = stored
      ? new User(without({ ...stored.saved }, PERSONAL_FIELDS), stored.recordId)
      : createDefaultUser(device);
    // After a reload, the page continues with its own data set, not with that of another tab.
    const tabFields = toObject(parseJson(device.tabStorage.getItem(SIGN_IN_STORAGE_KEY) ?? ""));
    if (stored) this.user.merge(pick(tabFields, SIGN_IN_FIELDS));
    this.#lastSaved = stored ? { ...this.user.getSavedFields() } : {};
    device.textStorageChanges.on(
      "changed",
      (key) => key.startsWith(STORAGE_KEY) && this.#mergeOtherTabChanges(),
    );
    this.olderPassword = readText(toObject(stored?.saved).password) ?? "";
    this.#removeStoredPasswords();
  }

  #removeStoredPasswords(): void {
    try {
      for (const { recordId, saved } of this.#records.readAll()) {
        if (!("password" in saved)) continue;
        this.#records.write({
          recordId,
          getSavedFields: () => without({ ...saved }, ["password"]),
        });
      }
    } catch (error) {
      log.warn("A stored password could not be removed", error);
    }
  }

  /** If the user record was deleted, restores the server's address from a copy in the database. */
  async restoreServerAddress(): Promise<void> {
    if (this.user.serverURL !== "") return;
    try {
      const { store } = this.#device;
      const storedValues = await Promise.all([
        store.getItem("serverURL"),
        store.getItem("serverIndex"),
      ]);
      const [serverURL, serverIndex] = storedValues;
      if (serverURL) this.user.merge({ serverURL, serverIndex: serverIndex ?? 0 });
    } catch (error) {
      log.trace("Could not read from the device's store", error);
    }
  }

  /**
   * Applies the personal choices that are stored for the visit with this name, or the defaults for a new one.
   */
  applyChoicesOfVisit(visitName: string | undefined): void {
    if (visitName === this.#visitName) return;
    this.#visitName = visitName;
    this.#applyPersonalChoices();
  }

  /**
   * Call when the key of a data set has changed. The names of its visits contain this key, so the choices are
   * stored again under the new names.
   */
  changeDataSetKey(from: string, to: string): void {
    const { user } = this;
    const rename = (name: string) => name.replace(from, to);
    for (const name of Object.keys(user.choices).filter((each) => each.endsWith(` ${from}`)))
      user.choices = renameEntry(user.choices, name, rename(name));
    this.#visitName &&= rename(this.#visitName);
  }

  #applyPersonalChoices(): void {
    const chosen = this.user.choices[this.#visitName ?? ""];
    const known = isObject(chosen) ? chosen : {};
    this.user.merge(Object.fromEntries(PERSONAL_FIELDS.map((name) => [name, known[name]])));
  }

  #rememberPersonalChoices(): void {
    const { user } = this;
    if (this.#visitName === undefined) return;
    const own = Object.fromEntries(PERSONAL_FIELDS.map((name) => [name, user[name]]));
    user.choices = { ...user.choices, [this.#visitName]: own };
  }

  /** Returns false if the device can't store the change. */
  update(changes: ReturnType<User["getSavedFields"]>): Promise<boolean> {
    this.user.merge(changes);
    return this.save();
  }

  /** Returns false if the device can't store the record. */
  async save(): Promise<boolean> {
    this.#rememberPersonalChoices();
    this.#logChanges();
    try {
      const now = { ...this.user.getSavedFields() };
      // If one of these fields has changed, write all of them. Otherwise, a mixture with another tab's values
      // could name a wrong data set.
      if (SIGN_IN_FIELDS.some((name) => now[name] !== this.#lastSaved[name]))
        this.makeCurrentDataSetDefault();
      this.#device.tabStorage.setItem(
        SIGN_IN_STORAGE_KEY,
        JSON.stringify(pick(now, SIGN_IN_FIELDS)),
      );
      const [stored] = this.#records.readAll();
      const changed = stored ? mergeChanges({ ...stored.saved }, this.#lastSaved, now) : now;
      const recordId = stored?.recordId ?? this.user.recordId;
      this.#records.write({ recordId, getSavedFields: () => changed });
      this.#lastSaved = now;
    } catch (error) {
      log.warn("The user record could not be saved", error);
      return false;
    }
    await this.#backUpServerAddress();
    return true;
  }

  /** Copies the server's address to the database, where it remains if the user record is deleted. */
  async #backUpServerAddress(): Promise<void> {
    const { serverURL, serverIndex } = this.user;
    try {
      await this.#device.store.setItems(new Map(Object.entries({ serverURL, serverIndex })));
    } catch (error) {
      log.warn("The server's address could not be saved", error);
    }
  }

  /** Returns the record for the log, without its longest fields. */
  describeForLog(): JsonObject {
    return without(this.user.getSavedFields(), ["choices", "dataSets"]);
  }

  #logChanges(): void {
    const changed = LOGGED_FIELDS.filter((name) => this.user[name] !== this.#lastSaved[name]);
    if (changed.length > 0) log.trace("User record updated", changed, this.describeForLog());
  }

  /** Makes the next start open the data set of this page, whatever other tabs have saved. */
  makeCurrentDataSetDefault(): void {
    this.#lastSaved = without(this.#lastSaved, SIGN_IN_FIELDS);
  }

  /**
   * Applies what another tab has saved, except personal choices: the visible figures were loaded with those
   * of this tab.
   */
  #mergeOtherTabChanges(): void {
    const [stored] = this.#records.readAll();
    if (!stored) return;
    this.user.merge(without({ ...stored.saved }, [...SIGN_IN_FIELDS, ...PERSONAL_FIELDS]));
    this.#rememberPersonalChoices();
    this.#lastSaved = { ...this.user.getSavedFields(), ...pick(this.#lastSaved, SIGN_IN_FIELDS) };
  }
}

/** Applies the differences between `before` and `now` to `stored`, also within nested objects. */
function mergeChanges(stored: JsonObject, before: JsonObject, now: JsonObject): JsonObject {
  const result: { [name: string]: unknown } = { ...stored };
  for (const name of Object.keys({ ...before, ...now })) {
    const [newValue, oldValue, storedValue] = [now[name], before[name], stored[name]];
    if (JSON.stringify(newValue) === JSON.stringify(oldValue)) continue;
    const isShared = isObject(newValue) && isObject(oldValue) && isObject(storedValue);
    result[name] = isShared ? mergeChanges(storedValue, oldValue, newValue) : newValue;
  }
  return result;
}

function pick(values: JsonObject, names: readonly string[]): JsonObject {
  return Object.fromEntries(Object.entries(values).filter(([name]) => names.includes(name)));
}

function without(values: JsonObject, names: readonly string[]): JsonObject {
  return Object.fromEntries(Object.entries(values).filter(([name]) => !names.includes(name)));
}

function createDefaultUser(device: Device): User {
  return new User({
    serverIndex: 0,
    rememberMe: true,
    unexploredAreas: Object.fromEntries(AREAS.map((area) => [area, true])),
    ...(device.isPhone && { layoutMode: LAYOUT_MODE.SINGLE }),
  });
}
