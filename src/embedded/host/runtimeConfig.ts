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
