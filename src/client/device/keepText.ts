import { log } from "../../shared/core/log.ts";
import type { TextStorage } from "../../shared/core/Shelf.ts";

/** Keeps what can be done without. False where the device does not keep it, as on a full one. */
export function keepText(texts: TextStorage, key: string, text: string): boolean {
  try {
    texts.setItem(key, text);
    return true;
  } catch (error) {
    log.warn("The device keeps no texts", error);
    return false;
  }
}
