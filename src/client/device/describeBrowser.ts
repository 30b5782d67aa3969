import type { SystemDescription } from "./Device.ts";

type Patterns = readonly (readonly [name: string, pattern: RegExp])[];

/** The order matters: the user agents of most systems and browsers also contain the names of others. */
const SYSTEMS: Patterns = [
  ["iOS", /iPhone|iPad|iPod/],
  ["Android", /Android/],
  ["ChromeOS", /CrOS/],
  ["Windows", /Windows/],
  ["macOS", /Macintosh/],
  ["Linux", /Linux/],
];
const BROWSERS: Patterns = [
  ["Edge", /\bEdg(?:A|iOS)?\/([\d.]+)/],
  ["Opera", /\bOPR\/([\d.]+)/],
  ["Samsung Internet", /\bSamsungBrowser\/([\d.]+)/],
  ["Firefox", /\b(?:Firefox|FxiOS)\/([\d.]+)/],
  ["Chrome", /\b(?:HeadlessChrome|Chrome|CriOS)\/([\d.]+)/],
  ["Safari", /\bVersion\/([\d.]+).*Safari/],
];
const UNKNOWN = "unknown";

export function describeBrowser(userAgent: string, hasTouch: boolean): SystemDescription {
  const named = findName(SYSTEMS, userAgent);
  // An iPad claims to be a Mac, but Macs have no touch screen.
  const os = named === "macOS" && hasTouch ? "iOS" : named;
  const browserName = findName(BROWSERS, userAgent);
  const version = BROWSERS.find(([name]) => name === browserName)?.[1].exec(userAgent)?.[1];
  return {
    os,
    deviceType: findDeviceType(os, userAgent),
    browserName,
    browserEngine: findEngine(os, userAgent),
    browserVersion: version ?? UNKNOWN,
  };
}

function findName(patterns: Patterns, userAgent: string): string {
  return patterns.find(([, pattern]) => pattern.test(userAgent))?.[0] ?? UNKNOWN;
}

function findDeviceType(os: string, userAgent: string): string {
  if (os !== "iOS" && os !== "Android") return "Desktop";
  return /iPhone|iPod|Android.*Mobile/.test(userAgent) ? "Phone" : "Tablet";
}

/** On iOS, all browsers use the system's engine. */
function findEngine(os: string, userAgent: string): string {
  if (os === "iOS") return "WebKit";
  if (/Chrome\//.test(userAgent)) return "Blink";
  if (/AppleWebKit\//.test(userAgent)) return "WebKit";
  return /Gecko\/\d/.test(userAgent) ? "Gecko" : UNKNOWN;
}
