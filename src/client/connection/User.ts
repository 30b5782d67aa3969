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

/** What is remembered of one data set of one server. */
export interface ServerSettingsEntry {
  readonly cssPath?: string | undefined;
  readonly loginFederationSupport?: string | undefined;
  /** Rules that stay in force while the server can't tell its settings. */
  readonly biometricLogin?: string | undefined;
  readonly preventRootedDevices?: boolean | undefined;
  readonly lastLoginType?: "classic" | "federated";
  /** Nobody is signed in there unasked: the user has logged out, or it was called otherwise last time. */
  readonly isLeft?: boolean;
}

/** A place with all that the server told of it; of one that a link named, only this. */
export interface StoredLocation {
  readonly hostCode: string;
  readonly name?: string;
}

export interface LocationDistance {
  readonly text: string;
  /** 0 for the area that the map shows. */
  readonly value: number;
  readonly unit?: string;
}

/** Areas that the user has not been to yet; each opens its help page at the first visit. */
export type UnexploredAreas = { readonly [area: string]: boolean };

/**
 * What changes the figures that somebody gets, or tells of his or her data. It belongs to one person at
 * one data set, and the next one on this device begins without it.
 */
const ownChoices = {
  useGlobalFilters: unsaved(flag(true)),
  showGlobalFilterPrompt: unsaved(flag(true)),
  enableLocationService: unsaved(flag()),
  /** The places that all dashboards are about. */
  selectedLocations: unsaved(json<readonly StoredLocation[]>()),
  /** How far around the user places were searched last. */
  locationDistance: unsaved(json<LocationDistance>()),
  /** What narrows the search for places: by key and dimension, the chosen members. */
  locationFilters: unsaved(
    json<MapOf<readonly { readonly name?: string; readonly value?: string }[]>>(),
  ),
  location: unsaved(json<{ readonly geoKeyName?: string }>()),
};
const OWN = Object.keys(ownChoices) as (keyof typeof ownChoices)[];

/** The person who uses this device, and what the client remembers for him or her. */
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
  /** The data set that was chosen last at each server. */
  dataSets: json<MapOf<{ readonly serverIndex: number; readonly dataSetName: string }>>(),
  unexploredAreas: json<UnexploredAreas>(),
  layoutMode: field(
    (given): LayoutMode => (given === LAYOUT_MODE.SINGLE ? LAYOUT_MODE.SINGLE : LAYOUT_MODE.NORMAL),
  ),
  ...ownChoices,
  /** The own choices of all who have been here, by the names of their visits. */
  choices: field((given): MapOf<unknown> => (isObject(given) ? given : {})),
}) {}

const TOLD = ["serverURL", "userName"] as const;
const AREAS = ["home", "dashboard", "filters", "kman", "location", "scrollPan"];

const SHELF = "userInfoKey";
/** Where the client stands. Each of its pages on this device may stand elsewhere. */
const PLACE = ["serverURL", "serverIndex", "dataSetName", "userName"] as const;
const PLACE_KEY = "place";

/**
 * Keeps the one user record of this device. Nothing new is written before somebody saves, and then only
 * what has changed: other pages of the client, such as tabs of a browser, write the same record.
 */
export class UserStore {
  readonly user: User;
  /** Earlier clients kept it in the record, for everybody to read; empty where none did. */
  readonly olderPassword: string;
  readonly #shelf: Shelf;
  readonly #device: Device;
  /** The record as it was when this page read or wrote it last. */
  #known: JsonObject;
  /** Whose choices are in force: nobody's, unless somebody is signed in. */
  #owner: string | undefined;

  constructor(device: Device) {
    this.#device = device;
    this.#shelf = new Shelf(device.texts, SHELF);
    const [kept] = this.#shelf.read();
    // Earlier clients kept somebody's choices in the record itself, and not whose they were.
    this.user = kept ? new User(without({ ...kept.saved }, OWN), kept.recordId) : firstUser(device);
    // A page that is loaded anew stays where it was.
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

  /** Where somebody was whose record has lost it: the server's address outlives cleared texts. */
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

  /** Puts the choices of the visit with this name in force, or those of a newcomer. */
  changeOwner(owner: string | undefined): void {
    if (owner === this.#owner) return;
    this.#owner = owner;
    this.#takeChoices();
  }

  /** The place of a data set has another name by now, and with it all visits there. */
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

  /** Changes the record, and writes it. */
  keep(changes: ReturnType<User["toSaved"]>): Promise<boolean> {
    this.user.merge(changes);
    return this.save();
  }

  /** Writes the record. False where the device does not keep it. */
  async save(): Promise<boolean> {
    this.#keepChoices();
    this.#tellChanges();
    try {
      const now = { ...this.user.toSaved() };
      // Parts of it would name another place where a page beside this one has saved its own.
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

  /** Writes the server's address to where it outlives cleared texts. */
  async #keepServer(): Promise<void> {
    const { serverURL, serverIndex } = this.user;
    try {
      await this.#device.store.change(new Map(Object.entries({ serverURL, serverIndex })));
    } catch (error) {
      log.warn("The server's address could not be saved", error);
    }
  }

  /** The record for support, which wants to know who was where, and when. */
  describe(): JsonObject {
    return without(this.user.toSaved(), ["choices", "dataSets"]);
  }

  #tellChanges(): void {
    const changed = TOLD.filter((name) => this.user[name] !== this.#known[name]);
    if (changed.length > 0) log.trace("User record updated", changed, this.describe());
  }

  /** The next start leads to where this page stands, whatever others have saved meanwhile. */
  stayHere(): void {
    this.#known = without(this.#known, PLACE);
  }

  /**
   * Another page has saved what the user chose there. What changes figures stays as it is here: those
   * on show were asked for with it.
   */
  #takeOver(): void {
    const [kept] = this.#shelf.read();
    if (!kept) return;
    this.user.merge(without({ ...kept.saved }, [...PLACE, ...OWN]));
    this.#keepChoices();
    this.#known = { ...this.user.toSaved(), ...pick(this.#known, PLACE) };
  }
}

/** Takes over into a stored object what has changed between two others, entry by entry. */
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
