import fontAddress from "@fontsource-variable/open-sans/files/open-sans-latin-wght-normal.woff2?url";
import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { log } from "../../core/log.ts";
import { classNames } from "../../ui/classNames.ts";
import type { WidgetContentProps } from "../widgetViews.ts";
import { withImageAddresses } from "./addresses.ts";
import "./panes.css";

/**
 * Stands before the server's own markup, which so has the last word. Links open beside the client,
 * where they can't take its place.
 */
const PREAMBLE = `<base target="_blank"><style>
body { margin: 0; font-family: "Open Sans", system-ui, sans-serif; cursor: default; }
img { max-width: 100%; }
.orvane-panned, .orvane-panned > body { overflow: hidden !important; }
</style><script>addEventListener("message", (event) => {
  const { font, isPanned } = event.data ?? {};
  if (event.source !== parent || (!font && isPanned === undefined)) return;
  event.stopImmediatePropagation();
  if (font) document.fonts.add(new FontFace("Open Sans", font, { weight: "300 800" }));
  else document.documentElement.classList.toggle("orvane-panned", isPanned);
});</script>`;

/** A page without our origin may not load our font, so it is handed in. */
async function lendFont(frame: HTMLIFrameElement): Promise<void> {
  try {
    const font = await (await fetch(fontAddress)).arrayBuffer();
    frame.contentWindow?.postMessage({ font }, "*", [font]);
  } catch (error) {
    log.debug("A page does without our font", error);
  }
}

/** A page that can't scroll leaves a finger's movements to the dashboard, but keeps its taps. */
function setPanned(frame: HTMLIFrameElement | null, isPanned: boolean): void {
  frame?.contentWindow?.postMessage({ isPanned }, "*");
}

/**
 * A text or page that somebody wrote for the dashboard. It runs in a frame without the client's
 * origin: no script in it can read the client's storage, cookies or session.
 */
export const ContentPane = observer(function ContentPane({ widget, host }: WidgetContentProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const { isPanned = false } = host;
  useEffect(() => setPanned(frame.current, isPanned), [isPanned]);
  const markup = withImageAddresses(widget.properties?.content ?? "", host.baseUrl);
  return (
    <iframe
      ref={frame}
      className={classNames("content-pane", widget.kind === "content" && "text-pane")}
      title={widget.title || host.texts.WIDGET}
      sandbox="allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox"
      srcDoc={PREAMBLE + markup}
      onLoad={({ currentTarget }) => {
        setPanned(currentTarget, isPanned);
        void lendFont(currentTarget);
      }}
    />
  );
});
