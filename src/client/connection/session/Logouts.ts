import { isObject, parseJson } from "../../../shared/core/json.ts";
import type { Device } from "../../device/Device.ts";
import { saveText } from "../../device/saveText.ts";

const NOTICE_KEY = "loggedOut";

/** Tells all tabs of the client on this device about the last logout, by the name of the visit. */
export class Logouts {
  readonly #device: Device;

  /** `onElsewhere` is called for each logout in another tab. */
  constructor(device: Device, onElsewhere: () => void) {
    this.#device = device;
    device.textStorageChanges.on("changed", (key) => key === NOTICE_KEY && onElsewhere());
  }

  announce(name: string): void {
    // The time makes each notice different. Other tabs are only told about changed texts.
    const notice = { name, time: Date.now() };
    saveText(this.#device.textStorage, NOTICE_KEY, JSON.stringify(notice));
  }

  isLast(name: string): boolean {
    const notice = parseJson(this.#notice);
    return isObject(notice) && notice.name === name;
  }

  /** The returned function tells whether this user was the last to log out since. */
  trackLogouts(): (name: string) => boolean {
    const before = this.#notice;
    return (name) => this.#notice !== before && this.isLast(name);
  }

  get #notice(): string {
    return this.#device.textStorage.getItem(NOTICE_KEY) ?? "";
  }
}
