import type { App } from "../../app/App.ts";
import { addressBelow } from "../../connection/addresses.ts";

/** If the image takes longer, the dashboard is saved without it. */
const PATIENCE_MS = 5000;

export interface Picture {
  readonly imageUrl: string;
  /** The image as a data URL, by its address at the server. Empty if it could not be loaded. */
  readonly pictures: ReadonlyMap<string, string>;
}

/** Loads the image that represents a dashboard in lists. */
export async function fetchPicture(
  { connection }: App,
  address = "",
  signal?: AbortSignal,
): Promise<Picture> {
  if (address === "") return { imageUrl: "", pictures: new Map() };
  const imageUrl = addressBelow(connection.baseUrl, address);
  const picture = await connection.http.fetchFile(imageUrl, PATIENCE_MS, signal);
  return { imageUrl, pictures: new Map(picture ? [[imageUrl, picture]] : []) };
}
