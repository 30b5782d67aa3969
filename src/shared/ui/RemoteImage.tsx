import { type ComponentProps, type ReactNode, useCallback, useState } from "react";
import { toUrl } from "../core/links.ts";

/** Browsers open at most six connections to an HTTP/1 server. The other two must stay free for data. */
const MAX_PARALLEL_LOADS = 4;
/** A failed image is requested again after each of these pauses, and then when the device is online again. */
const RETRY_DELAYS_MS = [1000, 10_000];

/**
 * The images that have not loaded yet, with their addresses. Only a few from each host are loading at the
 * same time.
 */
const pendingImages = new Map<HTMLImageElement, string>();

type Props = Omit<ComponentProps<"img">, "ref" | "loading"> & {
  src: string;
  alt: string;
  /** Shown while the image can't be loaded. */
  standIn?: ReactNode;
};

/** An image from a server. Only a few images load at the same time, and failed ones are requested again. */
export function RemoteImage({ src, alt, standIn, style, ...look }: Props) {
  const [isMissing, setMissing] = useState(false);
  const fetchInTurn = useCallback(
    (picture: HTMLImageElement) => loadImage(picture, src, setMissing),
    [src],
  );
  return (
    <>
      {isMissing && standIn}
      <img {...look} ref={fetchInTurn} alt={alt} style={isMissing ? { display: "none" } : style} />
    </>
  );
}

/**
 * Returns a function that cancels the loading. Browsers would continue to load an image that was removed from
 * the page.
 */
function loadImage(
  picture: HTMLImageElement,
  address: string,
  setMissing: (isMissing: boolean) => void,
): () => void {
  let failures: number;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const ask = () => {
    pendingImages.set(picture, address);
    loadVisibleImages();
  };
  const begin = () => {
    failures = 0;
    ask();
  };
  const settle = () => {
    pendingImages.delete(picture);
    loadVisibleImages();
  };
  picture.onload = () => {
    setMissing(false);
    settle();
  };
  picture.onerror = () => {
    setMissing(true);
    picture.removeAttribute("src");
    settle();
    const pauseMs = RETRY_DELAYS_MS[failures++];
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

/**
 * Starts to load the next images. Call this when a page becomes visible, because images on hidden pages have
 * to wait.
 */
export function loadVisibleImages(): void {
  const counts = new Map<string, number>();
  for (const [picture, address] of [...pendingImages].sort(
    ([a], [b]) => loadPriorityOf(a) - loadPriorityOf(b),
  )) {
    const host = toUrl(address, document.baseURI)?.host ?? "";
    const count = (counts.get(host) ?? 0) + 1;
    counts.set(host, count);
    if (count > MAX_PARALLEL_LOADS || loadPriorityOf(picture) === HIDDEN)
      picture.removeAttribute("src");
    else if (!picture.hasAttribute("src")) picture.src = address;
  }
}

const HIDDEN = 2;

/** Returns 0 for visible images, which load first. Images in inactive parts of the page load later. */
function loadPriorityOf(picture: Element): number {
  if (picture.closest(".card-hidden")) return HIDDEN;
  return picture.closest("[inert]") ? 1 : 0;
}

// When the user leaves the page, Safari cancels the loading of images without an event. Load them when the
// user returns.
addEventListener("pageshow", () => {
  for (const picture of pendingImages.keys()) if (picture.complete) picture.removeAttribute("src");
  loadVisibleImages();
});
