import fontAddress from "@fontsource-variable/open-sans/files/open-sans-latin-wght-normal.woff2?url";
import { createContext, useContext, useEffect, useLayoutEffect, useRef } from "react";
import { toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readMap, readText } from "../../../shared/core/readers.ts";
import "./panes.css";
import styles from "./written/preamble.css?raw";
import script from "./written/preamble.js?raw";

/** Comes before the server's markup, which can therefore override it. */
const PREAMBLE = `<base target="_blank"><style>${styles}</style><script>${script}</script>`;

/**
 * False while the user types a password. Any of these pages could take the focus, even from behind a dialog,
 * and receive what is typed.
 */
const PagesContext = createContext(true);
export const SandboxedPagesProvider = PagesContext.Provider;

const readStored = readMap(readMap(readText));

/** The page can't load our font itself, because it doesn't have our origin. */
async function sendFont(frame: HTMLIFrameElement): Promise<void> {
  try {
    const font = await (await fetch(fontAddress)).arrayBuffer();
    frame.contentWindow?.postMessage({ font }, "*", [font]);
  } catch (error) {
    log.debug("A page does without our font", error);
  }
}

/** A page that can't scroll leaves drags to the dashboard, but still gets taps. */
function sendScrollMode(frame: HTMLIFrameElement | null, isPanned: boolean, isHeld: boolean): void {
  frame?.contentWindow?.postMessage({ isPanned, isHeld }, "*");
}

type Props = {
  title: string;
  markup: string;
  className?: string;
  itemId?: string;
  /** A drag scrolls the whole dashboard, even if it starts on the page. */
  isPanned?: boolean | undefined;
  /** The page doesn't scroll at all. */
  isHeld?: boolean | undefined;
  /** Called with the messages that scripts in the page send. They may contain anything. */
  onMessage?: (data: unknown) => void;
};

/**
 * A page that was written for the dashboard. It runs in a frame without the client's origin, so its scripts
 * can't access the client's storage, cookies, session or page.
 */
export function SandboxedPage(props: Props) {
  const { title, markup, className, itemId, isPanned = false, isHeld = false, onMessage } = props;
  const isThere = useContext(PagesContext);
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => sendScrollMode(frame.current, isPanned, isHeld), [isPanned, isHeld]);
  /** What the page has stored. It gets this back when it is reloaded with other figures. */
  const memory = useRef("");
  useLayoutEffect(() => {
    const hear = ({ source, data }: MessageEvent) => {
      if (source === null || source !== frame.current?.contentWindow) return;
      const { isListening, stored: given } = toObject(data);
      const stored = readStored(given);
      if (stored) memory.current = JSON.stringify(stored);
      else if (isListening === true) {
        // Sent before the `load` event, which waits for the page's last image.
        sendScrollMode(frame.current, isPanned, isHeld);
        void sendFont(frame.current);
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
