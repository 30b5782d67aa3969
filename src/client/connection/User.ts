import {
  isObject,
  type JsonObject,
  parseJson,
  renameEntry,
  toObject,
} from "../../shared/core/json.ts";
import { log } from "../../shared/core/log.ts";
import { type MapOf, readText } from "../../shared/core/readers.ts";
import { field, flag, json, number, recordOf, text, unsaved } from "../../shared/core/records.ts";
import { Shelf } from "../../shared/core/Shelf.ts";
import type { Device } from "../device/Device.ts";

export const LAYOUT_MODE = { NORMAL: 0, SINGLE: 1 } as const;
export type LayoutMode = (typeof LAYOUT_MODE)[keyof typeof LAYOUT_MODE];

/** What the client remembers about one data set of a server. */
export interface ServerSettingsEntry {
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
const ownChoices = {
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
const OWN = Object.keys(ownChoices) as (keyof typeof ownChoices)[];

/** What the client remembers about the user of this device. */
export class User extends recordOf({
  serverSettings: json<{ readonly [key: string]: ServerSettingsEntry }>(),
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
  ...ownChoices,
  /** The `ownChoices` of all users of this device, by the names of their visits. */
  choices: field((given): MapOf<unknown> => (isObject(given) ? given : {})),
}) {}

const TOLD = ["serverURL", "userName"] as const;
const AREAS = ["home", "dashboard", "filters", "kman", "location", "scrollPan"];

const SHELF = "userInfoKey";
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
  readonly #shelf: Shelf;
  readonly #device: Device;
  /** The record as this page last read or wrote it. */
  #known: JsonObject;
  /** The name of the visit whose choices apply. Undefined if nobody is signed in. */
  #owner: string | undefined;

  constructor(device: Device) {
    this.#device = device;
    this.#shelf = new Shelf(device.texts, SHELF);
    const [kept] = this.#shelf.read();
    // Ignore choices that older versions stored in the record itself, because their owner is unknown.
    this.user = kept ? new User(without({ ...kept.saved }, OWN), kept.recordId) : firstUser(device);
    // After a reload, the page stays at its data set.
    const place = toObject(parseJson(device.pageTexts.getItem(PLACE_KEY) ?? ""));
    if (kept) this.user.merge(pick(place, PLACE));
    this.#known = kept ? { ...this.user.toSaved() } : {};
    device.textChanges.on("changed", (key) => key.startsWith(SHELF) && this.#takeOver());
    this.olderPassword = readText(toObject(kept?.saved).password) ?? "";
    this.#dropPassword();
  }

  #dropPassword(): void {
    try {
      for (const { recordId, saved } of this.#shelf.read()) {
        if (!("password" in saved)) continue;
        this.#shelf.write({ recordId, toSaved: () => without({ ...saved }, ["password"]) });
      }
    } catch (error) {
      log.warn("A stored password could not be removed", error);
    }
  }

  /** Restores the server's address if the record has lost it. A second copy outlives cleared texts. */
  async recallServer(): Promise<void> {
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
  changeOwner(owner: string | undefined): void {
    if (owner === this.#owner) return;
    this.#owner = owner;
    this.#takeChoices();
  }

  /** Call when a data set has another key, which is a part of the names of its visits. */
  moveChoices(from: string, to: string): void {
    const { user } = this;
    const rename = (name: string) => name.replace(from, to);
    for (const name of Object.keys(user.choices).filter((each) => each.endsWith(` ${from}`)))
      user.choices = renameEntry(user.choices, name, rename(name));
    this.#owner &&= rename(this.#owner);
  }

  #takeChoices(): void {
    const chosen = this.user.choices[this.#owner ?? ""];
    const known = isObject(chosen) ? chosen : {};
    this.user.merge(Object.fromEntries(OWN.map((name) => [name, known[name]])));
  }

  #keepChoices(): void {
    const { user } = this;
    if (this.#owner === undefined) return;
    const own = Object.fromEntries(OWN.map((name) => [name, user[name]]));
    user.choices = { ...user.choices, [this.#owner]: own };
  }

  /** Changes the record and saves it. */
  keep(changes: ReturnType<User["toSaved"]>): Promise<boolean> {
    this.user.merge(changes);
    return this.save();
  }

  /** Returns false if the device can't store the record. */
  async save(): Promise<boolean> {
    this.#keepChoices();
    this.#tellChanges();
    try {
      const now = { ...this.user.toSaved() };
      // If one of these fields has changed, write all of them: combined with those of another tab, they could
      // name a wrong data set.
      if (PLACE.some((name) => now[name] !== this.#known[name])) this.stayHere();
      this.#device.pageTexts.setItem(PLACE_KEY, JSON.stringify(pick(now, PLACE)));
      const [kept] = this.#shelf.read();
      const changed = kept ? withChanges({ ...kept.saved }, this.#known, now) : now;
      const recordId = kept?.recordId ?? this.user.recordId;
      this.#shelf.write({ recordId, toSaved: () => changed });
      this.#known = now;
    } catch (error) {
      log.warn("The user record could not be saved", error);
      return false;
    }
    await this.#keepServer();
    return true;
  }

  /** Stores the server's address where it outlives cleared texts. */
  async #keepServer(): Promise<void> {
    const { serverURL, serverIndex } = this.user;
    try {
      await this.#device.store.change(new Map(Object.entries({ serverURL, serverIndex })));
    } catch (error) {
      log.warn("The server's address could not be saved", error);
    }
  }

  /** The record for the log, which shows support who used which server. */
  describe(): JsonObject {
    return without(this.user.toSaved(), ["choices", "dataSets"]);
  }

  #tellChanges(): void {
    const changed = TOLD.filter((name) => this.user[name] !== this.#known[name]);
    if (changed.length > 0) log.trace("User record updated", changed, this.describe());
  }

  /** Makes the next start open the data set of this page, whatever other tabs have saved. */
  stayHere(): void {
    this.#known = without(this.#known, PLACE);
  }

  /**
   * Takes over what another tab has saved. Choices that change figures stay, because the visible figures were
   * loaded with them.
   */
  #takeOver(): void {
    const [kept] = this.#shelf.read();
    if (!kept) return;
    this.user.merge(without({ ...kept.saved }, [...PLACE, ...OWN]));
    this.#keepChoices();
    this.#known = { ...this.user.toSaved(), ...pick(this.#known, PLACE) };
  }
}

/** Applies the differences between two objects to a stored one, entry by entry. */
function withChanges(stored: JsonObject, before: JsonObject, now: JsonObject): JsonObject {
  const result: { [name: string]: unknown } = { ...stored };
  for (const name of Object.keys({ ...before, ...now })) {
    const [value, known, kept] = [now[name], before[name], stored[name]];
    if (JSON.stringify(value) === JSON.stringify(known)) continue;
    const isShared = isObject(value) && isObject(known) && isObject(kept);
    result[name] = isShared ? withChanges(kept, known, value) : value;
  }
  return result;
}

function pick(values: JsonObject, names: readonly string[]): JsonObject {
  return Object.fromEntries(Object.entries(values).filter(([name]) => names.includes(name)));
}

function without(values: JsonObject, names: readonly string[]): JsonObject {
  return Object.fromEntries(Object.entries(values).filter(([name]) => !names.includes(name)));
}

function firstUser(device: Device): User {
  return new User({
    serverIndex: 0,
    rememberMe: true,
    unexploredAreas: Object.fromEntries(AREAS.map((area) => [area, true])),
    ...(device.isPhone && { layoutMode: LAYOUT_MODE.SINGLE }),
  });
}
