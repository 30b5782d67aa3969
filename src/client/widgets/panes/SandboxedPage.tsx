import fontAddress from "@fontsource-variable/open-sans/files/open-sans-latin-wght-normal.woff2?url";
import { useEffect, useRef } from "react";
import { log } from "../../../shared/core/log.ts";
import "./panes.css";

/**
 * Stands before the server's own markup, which so has the last word. Links open beside the client,
 * where they can't take its place, even if they ask for it; those to another part of the page scroll
 * it. Browsers follow none to a script here, so the page runs it. Pictures that are wider than the page get
 * less height, too, or they would be squeezed.
 *
 * Browsers have habits of their own for pages without a document type, and low places rely on them: the
 * body fills its frame, so that charts can be as high, and a text begins at its top. Not so in a `srcdoc`:
 * there the styles do it. A chart also holds open the body that it fills: for a moment after each change of
 * size, the body is no higher than its frame, so that the chart can get lower, too.
 */
const PREAMBLE = `<base target="_blank"><style>
:root { color-scheme: only light; }
html { display: flex; flex-direction: column; height: 100%; }
body { flex: 1 0 auto; margin: 0; box-sizing: border-box; width: -moz-available; width: -webkit-fill-available; }
.orvane-resized > body { flex: 1 1 0; min-height: 0; }
body { font-family: "Open Sans", system-ui, sans-serif; cursor: default; }
@media (height < 10rem) {
  :where(:is(body, td, th) > :is(blockquote, dl, h1, h2, h3, h4, h5, h6, ol, p, pre, ul):first-child) {
    margin-top: 0;
  }
}
canvas, body > iframe, body > :is(img, svg, video):only-child { vertical-align: bottom; }
img { max-width: 100%; }
.orvane-panned { --chart-pointers: none; }
.orvane-held, .orvane-held > body { overflow: hidden !important; }
</style><script>addEventListener("message", (event) => {
  const { font, isPanned, isHeld } = event.data ?? {};
  if (event.source !== parent || (!font && isPanned === undefined)) return;
  event.stopImmediatePropagation();
  if (font) document.fonts.add(new FontFace("Open Sans", font, { weight: "300 800" }));
  else {
    document.documentElement.classList.toggle("orvane-panned", isPanned);
    document.documentElement.classList.toggle("orvane-held", isHeld);
  }
});
addEventListener("click", (event) => {
  const link = event.target.closest?.("a");
  if (/^_(top|parent)$/i.test(link?.getAttribute("target"))) link.setAttribute("target", "_blank");
  const reference = link?.getAttribute("href") ?? "";
  const [, kind, rest] = /^\\s*(#|javascript:)(.*)/is.exec(reference) ?? [];
  if (!kind || event.defaultPrevented) return;
  event.preventDefault();
  const text = rest.replace(/(%[\\da-f]{2})+/gi, decodeURIComponent);
  if (kind === "#") {
    const part = document.getElementById(text) ?? document.getElementsByName(text)[0];
    (part ?? document.documentElement).scrollIntoView();
  } else {
    const script = document.createElement("script");
    script.text = text;
    document.head.append(script);
    script.remove();
  }
});
{
  const { classList } = document.documentElement;
  let end;
  addEventListener("resize", () => {
    classList.add("orvane-resized");
    clearTimeout(end);
    // Some charts wait until the size stays.
    end = setTimeout(() => classList.remove("orvane-resized"), 500);
  });
}
{
  const isSqueezed = (picture) => {
    const { width, height, naturalWidth, naturalHeight } = picture;
    // Some are cut or made smaller instead.
    return width * naturalHeight < height * naturalWidth && getComputedStyle(picture).objectFit === "fill";
  };
  // All are measured together, or a page with hundreds of them would stand still.
  const keepForm = (changes) => {
    const squeezed = changes.map(({ target }) => target).filter(isSqueezed);
    const found = squeezed.map(({ width, style }) => ({ room: width, maxWidth: style.maxWidth }));
    for (const { style } of squeezed) style.maxWidth = "none";
    const wanted = squeezed.map(({ width, height }) => ({ width, height }));
    for (const [index, { style }] of squeezed.entries()) {
      const { room, maxWidth } = found[index];
      const { width, height } = wanted[index];
      style.maxWidth = maxWidth;
      if (width > room) Object.assign(style, { height: "auto", aspectRatio: width + "/" + height });
    }
  };
  // Whatever changes its size at once would be an error of the page.
  const later = (changes) => requestAnimationFrame(() => keepForm(changes));
  const sizes = new ResizeObserver(later);
  const watch = ({ target }) => target.localName === "img" && sizes.observe(target);
  document.addEventListener("load", watch, true);
}</script>`;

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
function setPanned(frame: HTMLIFrameElement | null, isPanned: boolean, isHeld: boolean): void {
  frame?.contentWindow?.postMessage({ isPanned, isHeld }, "*");
}

type Props = {
  title: string;
  markup: string;
  className?: string;
  itemId?: string;
  /** A finger moves the whole dashboard, also where it lies on the page. */
  isPanned?: boolean | undefined;
  /** It does not even scroll. */
  isHeld?: boolean | undefined;
  /** Gets what scripts in the page send to it. They may send anything. */
  onMessage?: (data: unknown) => void;
};

/**
 * A page that somebody wrote for the dashboard. It runs in a frame without the client's origin: no
 * script in it can read the client's storage, cookies or session, or reach into its page.
 */
export function SandboxedPage(props: Props) {
  const { title, markup, className, itemId, isPanned = false, isHeld = false, onMessage } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => setPanned(frame.current, isPanned, isHeld), [isPanned, isHeld]);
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
      key={markup}
      ref={frame}
      className={`content-pane ${className ?? ""}`}
      data-item-id={itemId}
      title={title}
      sandbox="allow-scripts allow-forms allow-popups allow-popups-to-escape-sandbox"
      srcDoc={PREAMBLE + markup}
      onLoad={({ currentTarget }) => {
        setPanned(currentTarget, isPanned, isHeld);
        void lendFont(currentTarget);
      }}
    />
  );
}
