import { isObject, parseJson } from "../../../shared/core/json.ts";
import type { Device } from "../../device/Device.ts";
import { saveText } from "../../device/saveText.ts";

const NOTICE_KEY = "loggedOut";

/**
 * Tells the other tabs on this device that a user has logged out. Users are identified by the names of their
 * visits.
 */
export class LogoutNotices {
  readonly #device: Device;

  constructor(device: Device, onOtherTabLogout: () => void) {
    this.#device = device;
    device.textStorageChanges.on("changed", (key) => key === NOTICE_KEY && onOtherTabLogout());
  }

  announceLogout(visitName: string): void {
    // The time makes each notice different, because browsers inform other tabs only about changed texts.
    const notice = { name: visitName, time: Date.now() };
    saveText(this.#device.textStorage, NOTICE_KEY, JSON.stringify(notice));
  }

  wasLastLoggedOut(visitName: string): boolean {
    const notice = parseJson(this.#storedNotice);
    return isObject(notice) && notice.name === visitName;
  }

  /**
   * Returns a function that tells whether a visit was logged out, in any tab, since the function was created.
   */
  createLogoutCheck(): (name: string) => boolean {
    const before = this.#storedNotice;
    return (name) => this.#storedNotice !== before && this.wasLastLoggedOut(name);
  }

  get #storedNotice(): string {
    return this.#device.textStorage.getItem(NOTICE_KEY) ?? "";
  }
}
