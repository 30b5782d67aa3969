import { useEffect } from "react";
import type { InvokeApi } from "./HostApi.ts";
import { inThisDashboard, streamAddress } from "./page.ts";

/** Hands on what the server reports of the open dashboard, on pages that can receive it. */
export function useDataStream(invokeApi: InvokeApi | undefined): void {
  const address = streamAddress();
  useEffect(() => {
    if (!address || !invokeApi) return;
    // A cookie tells who asks, on a page of another origin too.
    const stream = new EventSource(address, { withCredentials: true });
    // The page may open another dashboard before it draws the view again.
    stream.onmessage = inThisDashboard(({ data }: MessageEvent) =>
      invokeApi("handleWidgetResponse", JSON.parse(data)),
    );
    // The browser would try again for ever.
    stream.onerror = () => {
      stream.close();
      reportError(new Error(`EventSource failed: ${address}`));
    };
    return () => stream.close();
  }, [address, invokeApi]);
}
