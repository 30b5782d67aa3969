import { isObject, parseJson } from "../../../shared/core/json.ts";
import type { Device } from "../../device/Device.ts";
import { saveText } from "../../device/saveText.ts";

const NOTICE_KEY = "loggedOut";

/**
 * Tells the other tabs on this device that a user has logged out. Users are identified by the names of their
 * visits.
 */
export class Logouts {
  readonly #device: Device;

  constructor(device: Device, onElsewhere: () => void) {
    this.#device = device;
    device.textStorageChanges.on("changed", (key) => key === NOTICE_KEY && onElsewhere());
  }

  announce(name: string): void {
    // The time makes each notice different, because browsers inform other tabs only about changed texts.
    const notice = { name, time: Date.now() };
    saveText(this.#device.textStorage, NOTICE_KEY, JSON.stringify(notice));
  }

  isLast(name: string): boolean {
    const notice = parseJson(this.#notice);
    return isObject(notice) && notice.name === name;
  }

  /**
   * The returned function tells whether this visit was logged out, in any tab, after the check was created.
   */
  trackLogouts(): (name: string) => boolean {
    const before = this.#notice;
    return (name) => this.#notice !== before && this.isLast(name);
  }

  get #notice(): string {
    return this.#device.textStorage.getItem(NOTICE_KEY) ?? "";
  }
}
