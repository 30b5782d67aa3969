import fontAddress from "@fontsource-variable/open-sans/files/open-sans-latin-wght-normal.woff2?url";
import { useEffect, useRef } from "react";
import { log } from "../../core/log.ts";
import "./panes.css";

/**
 * Stands before the server's own markup, which so has the last word. Links open beside the client,
 * where they can't take its place.
 */
const PREAMBLE = `<base target="_blank"><style>
body { margin: 0; font-family: "Open Sans", system-ui, sans-serif; cursor: default; }
img { max-width: 100%; }
</style><script>addEventListener("message", (event) => {
  if (event.source !== parent || !(event.data instanceof ArrayBuffer)) return;
  event.stopImmediatePropagation();
  document.fonts.add(new FontFace("Open Sans", event.data, { weight: "300 800" }));
});</script>`;

/** A page without our origin may not load our font, so it is handed in. */
async function lendFont(frame: HTMLIFrameElement): Promise<void> {
  try {
    const font = await (await fetch(fontAddress)).arrayBuffer();
    frame.contentWindow?.postMessage(font, "*", [font]);
  } catch (error) {
    log.debug("A page does without our font", error);
  }
}

type Props = {
  title: string;
  markup: string;
  className?: string;
  itemId?: string;
  /** Gets what scripts in the page send to it. They may send anything. */
  onMessage?: (data: unknown) => void;
};

/**
 * A page that somebody wrote for the dashboard. It runs in a frame without the client's origin: no
 * script in it can read the client's storage, cookies or session, or reach into its page.
 */
export function SandboxedPage({ title, markup, className, itemId, onMessage }: Props) {
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => {
    if (!onMessage) return;
    const hear = ({ source, data }: MessageEvent) => {
      if (source !== null && source === frame.current?.contentWindow) onMessage(data);
    };
    addEventListener("message", hear);
    return () => removeEventListener("message", hear);
  }, [onMessage]);
  return (
    <iframe
      ref={frame}
      className={`content-pane ${className ?? ""}`}
      data-item-id={itemId}
      title={title}
      sandbox="allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox"
      srcDoc={PREAMBLE + markup}
      onLoad={({ currentTarget }) => void lendFont(currentTarget)}
    />
  );
}
