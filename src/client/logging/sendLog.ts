import { strToU8, zipSync } from "fflate";
import { formatDate } from "../../shared/text/dateFormats.ts";
import type { Entrance, LogDelivery } from "../connection/Entrance.ts";
import { listVersionNumbers } from "../connection/versions.ts";
import type { LogEntry } from "./LogStore.ts";

/** ZIP files can't contain older dates. The clock of a device whose battery was empty may start at 1970. */
const MIN_ZIP_TIME = Date.UTC(1980, 0, 2);

/**
 * Packs the log into a file that the user can send to support. If the device can't send it, it is saved among
 * the downloads.
 */
export async function sendLog(
  entrance: Entrance,
  entries: readonly LogEntry[],
): Promise<LogDelivery> {
  const { device, texts } = entrance;
  const name = buildFileName(new Date());
  const lines = [...(await describeClient(entrance)), ...entries.map(toLine)];
  // Compress the log here and not in a worker. If the web host forbids workers, they fail without an error.
  const mtime = Math.max(Date.now(), MIN_ZIP_TIME);
  const packed = zipSync({ [`${name}.log`]: strToU8(lines.join("")) }, { mtime });
  const file = new File([packed], `${name}.zip`, { type: "application/zip" });
  const mail = {
    to: device.app.supportAddress,
    subject: texts.ERROR_LOG_EMAIL_SUBJECT,
    text: texts.ERROR_LOG_EMAIL_MESSAGE,
  };
  if (await device.sendFile(file, mail)) return "sent";
  await device.saveFile(file);
  if (mail.to === "") return "saved";
  // The user must attach the file, so the mail contains its name.
  const body = encodeURIComponent(`${mail.text}: ${file.name}`);
  const subject = encodeURIComponent(mail.subject);
  device.openLink(`mailto:${mail.to}?subject=${subject}&body=${body}`);
  return "saved";
}

async function describeClient(entrance: Entrance): Promise<string[]> {
  const system = await entrance.device.describeSystem();
  const facts = [
    ...listVersionNumbers(entrance).map(({ name, version }) => [name, version]),
    ["OS", system.os],
    ["Device Type", system.deviceType],
    ["Browser Name", system.browserName],
    ["Browser Engine", system.browserEngine],
    ["Browser Version", system.browserVersion],
  ];
  return facts.map(([name, value]) => `${name}: ${value}\n`);
}

function toLine({ timestamp, source, entry }: LogEntry): string {
  return `${new Date(timestamp).toLocaleString()} [${source}] ${entry.join("")}`;
}

/** For example, `orvane-mob-logs-12.19.2026.14.37.06`. The same in all languages. */
function buildFileName(now: Date): string {
  return `orvane-mob-logs-${formatDate(now, "n.j.Y.H.i.s")}`;
}
