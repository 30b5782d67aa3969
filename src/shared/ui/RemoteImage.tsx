import { type ComponentProps, type ReactNode, useCallback, useState } from "react";
import { toUrl } from "../core/links.ts";

/** Browsers open only six connections to many servers. The others must stay free for data. */
const MAX_PARALLEL_LOADS = 4;
/**
 * On a bad connection, single images may fail. They are requested again after each of these pauses, and when
 * the device is online again.
 */
const RETRY_DELAYS_MS = [1000, 10_000];

/**
 * The images that have not loaded yet, with their addresses. Only a few from each host are loading at the
 * same time.
 */
const pendingImages = new Map<HTMLImageElement, string>();

type Props = Omit<ComponentProps<"img">, "ref" | "loading"> & {
  src: string;
  alt: string;
  /** Shown in place of the image as long as it can't be loaded. */
  standIn?: ReactNode;
};

/** An image from a server, which may be slow, or may not have the image. */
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
 * Returns a function that stops loading the image. Otherwise, browsers would continue even if the image is no
 * longer in the page.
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
 * Starts to load the next images. Called when a card becomes visible, because images in hidden cards have to
 * wait.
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

// Safari cancels the loading of images when the user leaves the page, and fires no event for that when the
// user returns.
addEventListener("pageshow", () => {
  for (const picture of pendingImages.keys()) if (picture.complete) picture.removeAttribute("src");
  loadVisibleImages();
});
