import { type ComponentProps, type ReactNode, useCallback, useState } from "react";
import { toUrl } from "../core/links.ts";

/** Browsers have no more than six lines to many a host: the others are for figures. */
const MOST_AT_ONCE = 4;
/**
 * On a bad line, single pictures get lost: these are asked for again, after each of these pauses, and once
 * the device has a line again.
 */
const PAUSES_MS = [1000, 10_000];

/** Those that are still to come, with their addresses. A few of each host are on their way. */
const awaited = new Map<HTMLImageElement, string>();

type Props = Omit<ComponentProps<"img">, "ref" | "loading"> & {
  src: string;
  alt: string;
  /** Is shown in its place as long as it doesn't come. */
  standIn?: ReactNode;
};

/** A picture from a server, which may be slow, or have none. */
export function Picture({ src, alt, standIn, style, ...look }: Props) {
  const [isMissing, setMissing] = useState(false);
  const fetchInTurn = useCallback(
    (picture: HTMLImageElement) => fetchPicture(picture, src, setMissing),
    [src],
  );
  return (
    <>
      {isMissing && standIn}
      <img {...look} ref={fetchInTurn} alt={alt} style={isMissing ? { display: "none" } : style} />
    </>
  );
}

/** Gives what ends it: browsers would go on for a picture that is gone from the page. */
function fetchPicture(
  picture: HTMLImageElement,
  address: string,
  setMissing: (isMissing: boolean) => void,
): () => void {
  let failures: number;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const ask = () => {
    awaited.set(picture, address);
    fetchSeenPictures();
  };
  const begin = () => {
    failures = 0;
    ask();
  };
  const settle = () => {
    awaited.delete(picture);
    fetchSeenPictures();
  };
  picture.onload = () => {
    setMissing(false);
    settle();
  };
  picture.onerror = () => {
    setMissing(true);
    picture.removeAttribute("src");
    settle();
    const pauseMs = PAUSES_MS[failures++];
    if (pauseMs !== undefined) timer = setTimeout(ask, pauseMs);
    else addEventListener("online", begin, { once: true });
  };
  begin();
  return () => {
    clearTimeout(timer);
    removeEventListener("online", begin);
    picture.removeAttribute("src");
    settle();
  };
}

/** Begins with the next ones. Each card calls it as it shows: nobody sees those of cards that are hidden. */
export function fetchSeenPictures(): void {
  const counts = new Map<string, number>();
  for (const [picture, address] of [...awaited].sort(([a], [b]) => depthOf(a) - depthOf(b))) {
    const host = toUrl(address, document.baseURI)?.host ?? "";
    const count = (counts.get(host) ?? 0) + 1;
    counts.set(host, count);
    if (count > MOST_AT_ONCE || depthOf(picture) === HIDDEN) picture.removeAttribute("src");
    else if (!picture.hasAttribute("src")) picture.src = address;
  }
}

const HIDDEN = 2;

/** Those that were put aside wait for all that is on show. */
function depthOf(picture: Element): number {
  if (picture.closest(".card-hidden")) return HIDDEN;
  return picture.closest("[inert]") ? 1 : 0;
}

// Safari gives up what is on its way as somebody leaves the page, and says nothing of it to who turns back.
addEventListener("pageshow", () => {
  for (const picture of awaited.keys()) if (picture.complete) picture.removeAttribute("src");
  fetchSeenPictures();
});
