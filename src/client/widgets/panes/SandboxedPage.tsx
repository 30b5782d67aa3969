import fontAddress from "@fontsource-variable/open-sans/files/open-sans-latin-wght-normal.woff2?url";
import { createContext, useContext, useEffect, useLayoutEffect, useRef } from "react";
import { toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readMap, readText } from "../../../shared/core/readers.ts";
import "./panes.css";
import styles from "./written/preamble.css?raw";
import script from "./written/preamble.js?raw";

/** Stands before the server's own markup, which so has the last word. */
const PREAMBLE = `<base target="_blank"><style>${styles}</style><script>${script}</script>`;

/**
 * Whether these pages are there. Any of them can take the focus and with it the keys, also from below a
 * dialog or out of sight: so none is, while somebody types a password.
 */
const PagesContext = createContext(true);
export const SandboxedPagesProvider = PagesContext.Provider;

const readStored = readMap(readMap(readText));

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
  const isThere = useContext(PagesContext);
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => setPanned(frame.current, isPanned, isHeld), [isPanned, isHeld]);
  /** What the page remembers. It comes anew with other figures, and goes on with that. */
  const memory = useRef("");
  useLayoutEffect(() => {
    const hear = ({ source, data }: MessageEvent) => {
      if (source === null || source !== frame.current?.contentWindow) return;
      const { isListening, stored: given } = toObject(data);
      const stored = readStored(given);
      if (stored) memory.current = JSON.stringify(stored);
      else if (isListening === true) {
        // It has loaded only once its last picture is there.
        setPanned(frame.current, isPanned, isHeld);
        void lendFont(frame.current);
      } else onMessage?.(data);
    };
    addEventListener("message", hear);
    return () => removeEventListener("message", hear);
  }, [isPanned, isHeld, onMessage]);
  if (!isThere) return null;
  return (
    <iframe
      key={markup}
      ref={frame}
      name={memory.current}
      className={`content-pane ${className ?? ""}`}
      data-item-id={itemId}
      title={title}
      sandbox="allow-scripts allow-forms allow-downloads allow-popups allow-popups-to-escape-sandbox"
      allowFullScreen
      srcDoc={PREAMBLE + markup}
    />
  );
}
