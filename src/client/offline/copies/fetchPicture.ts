import type { App } from "../../app/App.ts";
import { addressBelow } from "../../connection/addresses.ts";

/** A dashboard is kept without its picture rather than late. */
const PATIENCE_MS = 5000;

export interface Picture {
  readonly imageUrl: string;
  /** By its address at the server, as a data address. Empty when it did not come. */
  readonly pictures: ReadonlyMap<string, string>;
}

/** The picture by which lists show a dashboard, ready to be kept. */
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
