import type { App } from "../../app/App.ts";
import { resolveAddress } from "../../connection/addresses.ts";

/** If the image takes longer, the dashboard is saved without it. */
const THUMBNAIL_TIMEOUT_MS = 5000;

export interface Thumbnail {
  readonly imageUrl: string;
  /** The image as a data URL. Its key is `imageUrl`. Empty if the image could not be loaded. */
  readonly images: ReadonlyMap<string, string>;
}

/** Loads the image that represents a dashboard in lists. */
export async function fetchThumbnail(
  { connection }: App,
  address = "",
  signal?: AbortSignal,
): Promise<Thumbnail> {
  if (address === "") return { imageUrl: "", images: new Map() };
  const imageUrl = resolveAddress(connection.baseUrl, address);
  const image = await connection.http.fetchAsDataUrl(imageUrl, THUMBNAIL_TIMEOUT_MS, signal);
  return { imageUrl, images: new Map(image ? [[imageUrl, image]] : []) };
}
