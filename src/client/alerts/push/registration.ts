import type { DeviceIdentity } from "../../device/Device.ts";

/** What the server learns of the device to which it is to send the user's alerts. */
export function describeDevice(userName: string, token: string, device: DeviceIdentity) {
  const { platform, model } = device;
  return {
    userName,
    platform: platform.charAt(0).toUpperCase() + platform.slice(1).toLowerCase(),
    model: model || "Unknown",
    serial: numberOf(device),
    token,
  };
}

/** All virtual devices of one kind may have the same serial number. */
function numberOf({ serial, uuid, isVirtual }: DeviceIdentity): string {
  if (isVirtual && uuid !== "") return uuid;
  return serial === "" || serial.toLowerCase() === "unknown" ? uuid : serial;
}
