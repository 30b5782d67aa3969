import type { DeviceIdentity } from "../../device/Device.ts";

/** Returns what the server must know about this device to send it the user's alerts. */
export function buildDeviceRegistration(userName: string, token: string, device: DeviceIdentity) {
  const { platform, model } = device;
  return {
    userName,
    platform: platform.charAt(0).toUpperCase() + platform.slice(1).toLowerCase(),
    model: model || "Unknown",
    serial: serialNumberOf(device),
    token,
  };
}

/**
 * Returns the `uuid` of virtual devices, because those of the same kind may all have the same serial number.
 */
function serialNumberOf({ serial, uuid, isVirtual }: DeviceIdentity): string {
  if (isVirtual && uuid !== "") return uuid;
  return serial === "" || serial.toLowerCase() === "unknown" ? uuid : serial;
}
