import { isObject, parseJson } from "../../../shared/core/json.ts";
import type { Device } from "../../device/Device.ts";
import { keepText } from "../../device/keepText.ts";

const NOTICE_KEY = "loggedOut";

/** Tells all pages of the client on this device who has logged out last, by the name of the visit. */
export class Logouts {
  readonly #device: Device;

  /** `onElsewhere` hears of each logout in another tab. */
  constructor(device: Device, onElsewhere: () => void) {
    this.#device = device;
    device.textChanges.on("changed", (key) => key === NOTICE_KEY && onElsewhere());
  }

  tell(name: string): void {
    // The time makes it a new text, which others hear of.
    const notice = { name, time: Date.now() };
    keepText(this.#device.texts, NOTICE_KEY, JSON.stringify(notice));
  }

  isLast(name: string): boolean {
    const notice = parseJson(this.#notice);
    return isObject(notice) && notice.name === name;
  }

  /** Gives what tells whether somebody was the last to log out since. */
  watch(): (name: string) => boolean {
    const before = this.#notice;
    return (name) => this.#notice !== before && this.isLast(name);
  }

  get #notice(): string {
    return this.#device.texts.getItem(NOTICE_KEY) ?? "";
  }
}
