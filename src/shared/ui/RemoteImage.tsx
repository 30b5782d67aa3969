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
  fallback?: ReactNode;
};

/** An image from a server. Only a few images load at the same time, and failed ones are requested again. */
export function RemoteImage({ src, alt, fallback, style, ...look }: Props) {
  const [isMissing, setMissing] = useState(false);
  const startLoading = useCallback(
    (image: HTMLImageElement) => loadImage(image, src, setMissing),
    [src],
  );
  return (
    <>
      {isMissing && fallback}
      <img {...look} ref={startLoading} alt={alt} style={isMissing ? { display: "none" } : style} />
    </>
  );
}

/**
 * Returns a function that cancels the loading. Browsers would continue to load an image that was removed from
 * the page.
 */
function loadImage(
  image: HTMLImageElement,
  address: string,
  setMissing: (isMissing: boolean) => void,
): () => void {
  let failures: number;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const enqueue = () => {
    pendingImages.set(image, address);
    loadVisibleImages();
  };
  const loadAgain = () => {
    failures = 0;
    enqueue();
  };
  const dequeue = () => {
    pendingImages.delete(image);
    loadVisibleImages();
  };
  image.onload = () => {
    setMissing(false);
    dequeue();
  };
  image.onerror = () => {
    setMissing(true);
    image.removeAttribute("src");
    dequeue();
    const pauseMs = RETRY_DELAYS_MS[failures++];
    if (pauseMs !== undefined) timer = setTimeout(enqueue, pauseMs);
    else addEventListener("online", loadAgain, { once: true });
  };
  loadAgain();
  return () => {
    clearTimeout(timer);
    removeEventListener("online", loadAgain);
    image.removeAttribute("src");
    dequeue();
  };
}

/**
 * Starts to load the next images. Call this when a page becomes visible, because images on hidden pages have
 * to wait.
 */
export function loadVisibleImages(): void {
  const counts = new Map<string, number>();
  for (const [image, address] of [...pendingImages].sort(
    ([a], [b]) => getLoadPriority(a) - getLoadPriority(b),
  )) {
    const host = toUrl(address, document.baseURI)?.host ?? "";
    const count = (counts.get(host) ?? 0) + 1;
    counts.set(host, count);
    if (count > MAX_PARALLEL_LOADS || getLoadPriority(image) === HIDDEN_PRIORITY)
      image.removeAttribute("src");
    else if (!image.hasAttribute("src")) image.src = address;
  }
}

const HIDDEN_PRIORITY = 2;

/**
 * Returns 0 for visible images, which load first, and higher numbers for images in inactive parts of the
 * page.
 */
function getLoadPriority(image: Element): number {
  if (image.closest(".card-hidden")) return HIDDEN_PRIORITY;
  return image.closest("[inert]") ? 1 : 0;
}

// When the user leaves the page, Safari cancels the loading of images without an event. Load them when the
// user returns.
addEventListener("pageshow", () => {
  for (const pendingImage of pendingImages.keys())
    if (pendingImage.complete) pendingImage.removeAttribute("src");
  loadVisibleImages();
});
