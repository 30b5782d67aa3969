import { useEffect } from "react";
import type { InvokeApi } from "./HostApi.ts";
import { getEventStreamAddress, onlyWhileDashboardOpen } from "./page.ts";

/** Passes new data of the open dashboard from the server's event stream to the host page. */
export function useUpdatesFromServer(invokeApi: InvokeApi | undefined): void {
  const address = getEventStreamAddress();
  useEffect(() => {
    if (!address || !invokeApi) return;
    // The cookie identifies the user, even if the page has another origin than the server.
    const stream = new EventSource(address, { withCredentials: true });
    // Ignore data that arrives after the page has opened another dashboard.
    stream.onmessage = onlyWhileDashboardOpen(({ data }: MessageEvent) =>
      invokeApi("handleWidgetResponse", JSON.parse(data)),
    );
    // After an error, the browser would reconnect again and again.
    stream.onerror = () => {
      stream.close();
      reportError(new Error(`EventSource failed: ${address}`));
    };
    return () => stream.close();
  }, [address, invokeApi]);
}
