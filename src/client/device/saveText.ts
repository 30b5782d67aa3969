import { log } from "../../shared/core/log.ts";
import type { TextStorage } from "../../shared/core/RecordStore.ts";

/**
 * Stores a text that the client can do without. Returns false if that fails, for example because the device
 * is full.
 */
export function saveText(texts: TextStorage, key: string, text: string): boolean {
  try {
    texts.setItem(key, text);
    return true;
  } catch (error) {
    log.warn("The device keeps no texts", error);
    return false;
  }
}
