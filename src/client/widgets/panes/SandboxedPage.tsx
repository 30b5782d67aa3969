import fontAddress from "@fontsource-variable/open-sans/files/open-sans-latin-wght-normal.woff2?url";
import { createContext, useContext, useEffect, useLayoutEffect, useRef } from "react";
import { toObject } from "../../../shared/core/json.ts";
import { log } from "../../../shared/core/log.ts";
import { readMap, readText } from "../../../shared/core/readers.ts";
import "./panes.css";
import styles from "./written/preamble.css?raw";
import script from "./written/preamble.js?raw";

/** Comes before the markup of the page, so that these styles and scripts have priority. */
const PREAMBLE = `<base target="_blank"><style>${styles}</style><script>${script}</script>`;

/**
 * Whether designers' pages are shown. False while the user types a password. Otherwise, a script in such a
 * page could move the focus to itself, even from behind a dialog, and read the password.
 */
const PagesAllowedContext = createContext(true);
export const SandboxedPagesProvider = PagesAllowedContext.Provider;

const readStoredValues = readMap(readMap(readText));

/** A designer's page has no origin, so it can't load the client's font itself. */
async function sendFont(frame: HTMLIFrameElement): Promise<void> {
  try {
    const font = await (await fetch(fontAddress)).arrayBuffer();
    frame.contentWindow?.postMessage({ font }, "*", [font]);
  } catch (error) {
    log.debug("A page does without our font", error);
  }
}

/**
 * Tells the page whether drags on its charts scroll the dashboard, and whether the page itself can't scroll.
 */
function sendScrollMode(
  frame: HTMLIFrameElement | null,
  isPanModeOn: boolean,
  blocksScrolling: boolean,
): void {
  frame?.contentWindow?.postMessage({ isPanned: isPanModeOn, isHeld: blocksScrolling }, "*");
}

type Props = {
  title: string;
  markup: string;
  className?: string;
  itemId?: string;
  /** Whether a drag scrolls the whole dashboard, even if it starts on this page. */
  isPanModeOn?: boolean | undefined;
  /** Whether the page can't scroll at all. */
  blocksScrolling?: boolean | undefined;
  /** Called with each message that a script in the page sends. It may contain anything. */
  onMessage?: (data: unknown) => void;
};

/**
 * Shows a page that a designer has written. It runs in a frame without the client's origin. Therefore, its
 * scripts have no access to the client's page, storage, cookies and session.
 */
export function SandboxedPage(props: Props) {
  const {
    title,
    markup,
    className,
    itemId,
    isPanModeOn = false,
    blocksScrolling = false,
    onMessage,
  } = props;
  const areAllowed = useContext(PagesAllowedContext);
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(
    () => sendScrollMode(frame.current, isPanModeOn, blocksScrolling),
    [isPanModeOn, blocksScrolling],
  );
  /**
   * What the page has written to its `localStorage` and `sessionStorage`. It gets these values back when it
   * is reloaded with other figures.
   */
  const storedValues = useRef("");
  useLayoutEffect(() => {
    const handleMessage = ({ source, data }: MessageEvent) => {
      if (source === null || source !== frame.current?.contentWindow) return;
      const { isListening, stored: newValues } = toObject(data);
      const stored = readStoredValues(newValues);
      if (stored) storedValues.current = JSON.stringify(stored);
      else if (isListening === true) {
        // The page is ready for messages. Its `load` event would be too late, because that waits for all
        // images.
        sendScrollMode(frame.current, isPanModeOn, blocksScrolling);
        void sendFont(frame.current);
      } else onMessage?.(data);
    };
    addEventListener("message", handleMessage);
    return () => removeEventListener("message", handleMessage);
  }, [isPanModeOn, blocksScrolling, onMessage]);
  if (!areAllowed) return null;
  return (
    <iframe
      key={markup}
      ref={frame}
      name={storedValues.current}
      className={`content-pane ${className ?? ""}`}
      data-item-id={itemId}
      title={title}
      sandbox="allow-scripts allow-forms allow-downloads allow-popups allow-popups-to-escape-sandbox"
      allowFullScreen
      srcDoc={PREAMBLE + markup}
    />
  );
}
