import { log } from "../../shared/core/log.ts";
import { cleanServerAddress } from "../connection/addresses.ts";
import type { Entrance } from "../connection/Entrance.ts";

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

/**
 * Applies the settings that the organisation has set for this device, once after each change. Returns true if
 * the page is about to reload in another language.
 */
export async function applyManagedSettings(entrance: Entrance): Promise<boolean> {
  const { credentials, device, server, userStore, user } = entrance;
  const settings = await device.managedSettings.read();
  // Read the stored server address only if needed, because the database is slow and the first page waits for
  // it.
  if (!isText(settings?.serverUrl)) await userStore.restoreServerAddress();
  if (!settings) return false;
  const { serverUrl, username, password, language } = settings;
  const serverIndex = Number.parseInt(String(settings.serverIndex), 10);
  if (isText(serverUrl)) user.serverURL = cleanServerAddress(serverUrl);
  if (!Number.isNaN(serverIndex)) user.merge({ serverIndex, dataSetName: "" });
  if (isText(username)) user.userName = username;
  if (isText(username) && isText(password)) {
    const dataSetKey = server.dataSetKeyOf(user.serverURL, user.serverIndex);
    await credentials.save(dataSetKey, { userName: username, password });
  }
  void userStore.save();
  try {
    await device.managedSettings.markApplied();
    if (!isText(language) || language.toLowerCase() === device.textStorage.getItem("appLanguage")) {
      return false;
    }
    device.textStorage.setItem("appLanguage", language.toLowerCase());
    device.textStorage.setItem("firstLogin", "true");
  } catch (error) {
    // Don't reload if the device can't store the language. Otherwise, the page would reload forever.
    log.warn("The prescribed settings could not be kept", error);
    return false;
  }
  device.page.reload();
  return true;
}
