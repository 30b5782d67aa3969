import type { HostRecord } from "./HostApi.ts";

/** What the server's own web pages say about themselves, as a global of theirs. */
interface PageConfig {
  getInitData(): Pick<HostRecord, "getPath">;
  /** The full address of a path of the server's API. */
  getAPIUrl(path: string): string;
  /** The handle of the open dashboard. */
  getSID(): string | undefined;
}

declare global {
  /** Other pages have none. */
  var RuntimeConfig: PageConfig | undefined;
}

export function isConfirmingClose(): boolean {
  return globalThis.RuntimeConfig?.getInitData().getPath("userPreferences.confirmClose") === true;
}

/** Where the server reports news of the open dashboard, if it does. */
export function streamAddress(): string | undefined {
  const config = globalThis.RuntimeConfig;
  if (!config?.getInitData().getPath("serverFeatures.dataStreaming")) return undefined;
  const sid = config.getSID();
  return sid && config.getAPIUrl(`api/dashboards/${encodeURIComponent(sid)}/stream`);
}
