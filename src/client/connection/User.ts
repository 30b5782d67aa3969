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
  /** Rules that still apply when the server can't send its settings. */
  readonly biometricLogin?: string | undefined;
  readonly preventRootedDevices?: boolean | undefined;
  readonly lastLoginType?: "classic" | "federated";
  /**
   * The client doesn't sign in here automatically: the user has logged out, or the data set had another name
   * last time.
   */
  readonly isLeft?: boolean;
}

/** A place, with all other fields that the server sent. One from a link has only these. */
export interface StoredLocation {
  readonly hostCode: string;
  readonly name?: string;
}

export interface LocationDistance {
  readonly text: string;
  /** 0 means the area that the map shows. */
  readonly value: number;
  readonly unit?: string;
}

/** Areas that the user has not visited yet. The first visit to each opens its help page. */
export type UnexploredAreas = { readonly [area: string]: boolean };

/**
 * Settings that change the user's figures or are personal. They are stored per user and data set, and the
 * next user of this device starts without them.
 */
const personalChoices = {
  useGlobalFilters: unsaved(flag(true)),
  showGlobalFilterPrompt: unsaved(flag(true)),
  enableLocationService: unsaved(flag()),
  /** The places that apply to all dashboards. */
  selectedLocations: unsaved(json<readonly StoredLocation[]>()),
  /** The radius of the last search for places. */
  locationDistance: unsaved(json<LocationDistance>()),
  /** The filters for the search for places: the chosen members, by key and dimension. */
  locationFilters: unsaved(
    json<MapOf<readonly { readonly name?: string; readonly value?: string }[]>>(),
  ),
  location: unsaved(json<{ readonly geoKeyName?: string }>()),
};
const PERSONAL_FIELDS = Object.keys(personalChoices) as (keyof typeof personalChoices)[];

/** What the client remembers about the user of this device. */
export class User extends defineRecord({
  serverSettings: json<{ readonly [key: string]: SavedDataSetSettings }>(),
  lockColumn: field((given): "on" | "auto" | "off" =>
    given === "on" || given === "off" ? given : "auto",
  ),
  theme: text("orvanelight"),
  serverIndex: number(),
  dataSetName: text(),
  userName: text(),
  userCredentialsStored: flag(),
  rememberMe: flag(),
  serverURL: text(),
  /** The data set that was last chosen at each server. */
  dataSets: json<MapOf<{ readonly serverIndex: number; readonly dataSetName: string }>>(),
  unexploredAreas: json<UnexploredAreas>(),
  layoutMode: field(
    (given): LayoutMode => (given === LAYOUT_MODE.SINGLE ? LAYOUT_MODE.SINGLE : LAYOUT_MODE.NORMAL),
  ),
  ...personalChoices,
  /** The `ownChoices` of all users of this device, by the names of their visits. */
  choices: field((given): MapOf<unknown> => (isObject(given) ? given : {})),
}) {}

const LOGGED_FIELDS = ["serverURL", "userName"] as const;
const AREAS = ["home", "dashboard", "filters", "kman", "location", "scrollPan"];

const STORAGE_KEY = "userInfoKey";
/** The server, data set and user of this page. Other tabs may have others. */
const PLACE = ["serverURL", "serverIndex", "dataSetName", "userName"] as const;
const PLACE_KEY = "place";

/**
 * Stores the user record of this device. It is only written by `save`, and only the changed fields, because
 * other tabs write the same record.
 */
export class UserStore {
  readonly user: User;
  /**
   * Older versions stored the password in the record, where anybody could read it. Empty if there is none.
   */
  readonly olderPassword: string;
  readonly #shelf: RecordStore;
  readonly #device: Device;
  /** The record as this page last read or wrote it. */
  #lastSaved: JsonObject;
  /** The name of the visit whose choices apply. Undefined if nobody is signed in. */
  #visitName: string | undefined;

  constructor(device: Device) {
    this.#device = device;
    this.#shelf = new RecordStore(device.textStorage, STORAGE_KEY);
    const [kept] = this.#shelf.readAll();
    // Ignore choices that older versions stored in the record itself, because their owner is unknown.
    this.user = kept
      ? new User(without({ ...kept.saved }, PERSONAL_FIELDS), kept.recordId)
      : createDefaultUser(device);
    // After a reload, the page stays at its data set.
    const place = toObject(parseJson(device.tabStorage.getItem(PLACE_KEY) ?? ""));
    if (kept) this.user.merge(pick(place, PLACE));
    this.#lastSaved = kept ? { ...this.user.toSaved() } : {};
    device.textStorageChanges.on(
      "changed",
      (key) => key.startsWith(STORAGE_KEY) && this.#mergeOtherTabChanges(),
    );
    this.olderPassword = readText(toObject(kept?.saved).password) ?? "";
    this.#dropPassword();
  }

  #dropPassword(): void {
    try {
      for (const { recordId, saved } of this.#shelf.readAll()) {
        if (!("password" in saved)) continue;
        this.#shelf.write({ recordId, toSaved: () => without({ ...saved }, ["password"]) });
      }
    } catch (error) {
      log.warn("A stored password could not be removed", error);
    }
  }

  /** Restores the server's address if the record has lost it. A second copy outlives cleared texts. */
  async restoreServerAddress(): Promise<void> {
    if (this.user.serverURL !== "") return;
    try {
      const { store } = this.#device;
      const place = await Promise.all([store.getItem("serverURL"), store.getItem("serverIndex")]);
      const [serverURL, serverIndex] = place;
      if (serverURL) this.user.merge({ serverURL, serverIndex: serverIndex ?? 0 });
    } catch (error) {
      log.trace("Could not read from the device's store", error);
    }
  }

  /** Applies the choices of the visit with this name, or the defaults for a new one. */
  applyChoicesOf(owner: string | undefined): void {
    if (owner === this.#visitName) return;
    this.#visitName = owner;
    this.#applyChoices();
  }

  /** Call when a data set has another key, which is a part of the names of its visits. */
  changeDataSetKey(from: string, to: string): void {
    const { user } = this;
    const rename = (name: string) => name.replace(from, to);
    for (const name of Object.keys(user.choices).filter((each) => each.endsWith(` ${from}`)))
      user.choices = renameEntry(user.choices, name, rename(name));
    this.#visitName &&= rename(this.#visitName);
  }

  #applyChoices(): void {
    const chosen = this.user.choices[this.#visitName ?? ""];
    const known = isObject(chosen) ? chosen : {};
    this.user.merge(Object.fromEntries(PERSONAL_FIELDS.map((name) => [name, known[name]])));
  }

  #saveChoices(): void {
    const { user } = this;
    if (this.#visitName === undefined) return;
    const own = Object.fromEntries(PERSONAL_FIELDS.map((name) => [name, user[name]]));
    user.choices = { ...user.choices, [this.#visitName]: own };
  }

  /** Changes the record and saves it. */
  update(changes: ReturnType<User["toSaved"]>): Promise<boolean> {
    this.user.merge(changes);
    return this.save();
  }

  /** Returns false if the device can't store the record. */
  async save(): Promise<boolean> {
    this.#saveChoices();
    this.#logChanges();
    try {
      const now = { ...this.user.toSaved() };
      // If one of these fields has changed, write all of them: combined with those of another tab, they could
      // name a wrong data set.
      if (PLACE.some((name) => now[name] !== this.#lastSaved[name])) this.makeDataSetDefault();
      this.#device.tabStorage.setItem(PLACE_KEY, JSON.stringify(pick(now, PLACE)));
      const [kept] = this.#shelf.readAll();
      const changed = kept ? mergeChanges({ ...kept.saved }, this.#lastSaved, now) : now;
      const recordId = kept?.recordId ?? this.user.recordId;
      this.#shelf.write({ recordId, toSaved: () => changed });
      this.#lastSaved = now;
    } catch (error) {
      log.warn("The user record could not be saved", error);
      return false;
    }
    await this.#backUpServerAddress();
    return true;
  }

  /** Stores the server's address where it outlives cleared texts. */
  async #backUpServerAddress(): Promise<void> {
    const { serverURL, serverIndex } = this.user;
    try {
      await this.#device.store.change(new Map(Object.entries({ serverURL, serverIndex })));
    } catch (error) {
      log.warn("The server's address could not be saved", error);
    }
  }

  /** The record for the log, which shows support who used which server. */
  describeForLog(): JsonObject {
    return without(this.user.toSaved(), ["choices", "dataSets"]);
  }

  #logChanges(): void {
    const changed = LOGGED_FIELDS.filter((name) => this.user[name] !== this.#lastSaved[name]);
    if (changed.length > 0) log.trace("User record updated", changed, this.describeForLog());
  }

  /** Makes the next start open the data set of this page, whatever other tabs have saved. */
  makeDataSetDefault(): void {
    this.#lastSaved = without(this.#lastSaved, PLACE);
  }

  /**
   * Takes over what another tab has saved. Choices that change figures stay, because the visible figures were
   * loaded with them.
   */
  #mergeOtherTabChanges(): void {
    const [kept] = this.#shelf.readAll();
    if (!kept) return;
    this.user.merge(without({ ...kept.saved }, [...PLACE, ...PERSONAL_FIELDS]));
    this.#saveChoices();
    this.#lastSaved = { ...this.user.toSaved(), ...pick(this.#lastSaved, PLACE) };
  }
}

/** Applies the differences between two objects to a stored one, entry by entry. */
function mergeChanges(stored: JsonObject, before: JsonObject, now: JsonObject): JsonObject {
  const result: { [name: string]: unknown } = { ...stored };
  for (const name of Object.keys({ ...before, ...now })) {
    const [value, known, kept] = [now[name], before[name], stored[name]];
    if (JSON.stringify(value) === JSON.stringify(known)) continue;
    const isShared = isObject(value) && isObject(known) && isObject(kept);
    result[name] = isShared ? mergeChanges(kept, known, value) : value;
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
