import { log } from "../core/log.ts";
import { field, flag, json, number, recordOf, text } from "../core/records.ts";
import { Shelf } from "../core/Shelf.ts";
import type { Device } from "../device/Device.ts";

export const LAYOUT_MODE = { NORMAL: 0, SINGLE: 1 } as const;
export type LayoutMode = (typeof LAYOUT_MODE)[keyof typeof LAYOUT_MODE];

/** What is remembered of one data set of one server. */
export interface ServerSettingsEntry {
  readonly cssPath?: string | undefined;
  readonly loginFederationSupport?: string | undefined;
  readonly lastLoginType?: "classic" | "federated";
}

/** Areas that the user has not been to yet; each opens its help page at the first visit. */
export type UnexploredAreas = { readonly [area: string]: boolean };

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
  unexploredAreas: json<UnexploredAreas>(),
  useGlobalFilters: flag(true),
  showGlobalFilterPrompt: flag(true),
  layoutMode: field(
    (given): LayoutMode => (given === LAYOUT_MODE.SINGLE ? LAYOUT_MODE.SINGLE : LAYOUT_MODE.NORMAL),
  ),
}) {}

const TOLD = ["serverURL", "userName"] as const;
const AREAS = ["home", "dashboard", "filters", "kman", "location", "scrollPan"];

/** Keeps the one user record of this device. Nothing is written before somebody saves. */
export class UserStore {
  readonly user: User;
  readonly #shelf: Shelf;
  readonly #device: Device;

  private constructor(device: Device, shelf: Shelf, user: User) {
    this.#device = device;
    this.#shelf = shelf;
    this.user = user;
  }

  static async open(device: Device): Promise<UserStore> {
    const shelf = new Shelf(device.texts, "userInfoKey");
    const [kept] = shelf.read();
    const user = kept ? new User(kept.saved, kept.recordId) : await firstUser(device);
    return new UserStore(device, shelf, user);
  }

  /** Writes the record; the server's address also to where it outlives cleared texts. */
  async save(): Promise<void> {
    const { serverURL, serverIndex } = this.user;
    this.#tellChanges();
    try {
      this.#shelf.write(this.user);
      await this.#device.store.change(new Map(Object.entries({ serverURL, serverIndex })));
    } catch (error) {
      log.warn("The user record could not be saved", error);
    }
  }

  /** Support wants to know who was where, and when. */
  #tellChanges(): void {
    const before: Partial<User> = this.#shelf.read()[0]?.saved ?? {};
    const changed = TOLD.filter((name) => this.user[name] !== before[name]);
    if (changed.length > 0) log.trace("User record updated", changed, this.user.toSaved());
  }
}

async function firstUser(device: Device): Promise<User> {
  const stored = async (key: string) => {
    try {
      return await device.store.getItem(key);
    } catch (error) {
      log.trace("Could not read from the device's store", key, error);
      return undefined;
    }
  };
  return new User({
    serverURL: await stored("serverURL"),
    serverIndex: (await stored("serverIndex")) ?? 0,
    rememberMe: true,
    unexploredAreas: Object.fromEntries(AREAS.map((area) => [area, true])),
    ...(device.isPhone && { layoutMode: LAYOUT_MODE.SINGLE }),
  });
}
